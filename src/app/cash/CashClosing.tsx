import { tr } from "@/i18n";
import { LazyDialog } from "@/ui/dialogs";
import { FRAME_PARTS } from "../layout/pages";

/** The dialog that closes the session, wherever the frame offers it. */
export const CashClosing = ({ onClose }: { onClose: () => void }) => (
  <LazyDialog component={FRAME_PARTS.cashClosing} title={tr("Cloture")} onClose={onClose} />
);
