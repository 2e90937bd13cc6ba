import { LazyPage } from "../page/LazyPage";
import type { LazyComponent } from "../page/lazyComponent";
import { useLazyComponent } from "../page/useLazyComponent";
import { ModalShell } from "./ModalShell";

interface LazyDialogProps {
  component: LazyComponent<{ onClose: () => void }>;
  /** Heads the dialog until its code is there, and when it cannot be fetched. */
  title: string;
  onClose: () => void;
}

/** A dialog whose code is fetched on first use. */
export function LazyDialog({ component, title, onClose }: LazyDialogProps) {
  const { component: Dialog } = useLazyComponent(component);
  if (Dialog) return <Dialog onClose={onClose} />;
  return (
    <ModalShell title={title} onClose={onClose}>
      <LazyPage component={component} props={{ onClose }} />
    </ModalShell>
  );
}
