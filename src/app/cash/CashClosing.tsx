import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { LazyPage } from "@/ui/page/LazyPage";
import type { LazyComponent } from "@/ui/page/lazyComponent";
import { useLazyComponent } from "@/ui/page/useLazyComponent";
import { FRAME_PARTS } from "../layout/pages";

interface ClosingProps {
  onClose: () => void;
}

function Closing({ component, onClose }: ClosingProps & { component: LazyComponent<ClosingProps> }) {
  const { component: Dialog } = useLazyComponent(component);
  if (Dialog) return <Dialog onClose={onClose} />;
  return (
    <ModalShell title={tr("Cloture")} onClose={onClose}>
      <LazyPage component={component} props={{ onClose }} />
    </ModalShell>
  );
}

/** The dialog that closes the session, wherever the frame offers it. */
export const CashClosing = ({ onClose }: ClosingProps) => FRAME_PARTS.cashClosing && <Closing component={FRAME_PARTS.cashClosing} onClose={onClose} />;
