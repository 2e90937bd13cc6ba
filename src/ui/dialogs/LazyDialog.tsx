import type { LazyComponent } from "../page/lazyComponent";
import { LazyPage } from "../page/LazyPage";
import { useLazyComponent } from "../page/useLazyComponent";
import { ModalShell } from "./ModalShell";

interface Closable {
  onClose: () => void;
}

interface LazyDialogProps<Props extends Closable> extends Closable {
  component: LazyComponent<Props>;
  /** Heads the dialog until its code is there, and when it cannot be fetched. */
  title: string;
  /** What the dialog takes besides. */
  props?: Omit<Props, keyof Closable>;
}

/** A dialog whose code is fetched on first use. */
export function LazyDialog<Props extends Closable>({ component, title, onClose, props }: LazyDialogProps<Props>) {
  const { component: Dialog } = useLazyComponent(component);
  const given = { ...props, onClose } as Props;
  if (Dialog) return <Dialog {...given} />;

  return (
    <ModalShell title={title} onClose={onClose}>
      <LazyPage component={component} props={given} />
    </ModalShell>
  );
}
