import { LazyPage } from "@/ui/page/LazyPage";
import { FRAME_PARTS } from "../layout/pages";

/** The dialog that closes the session, wherever the frame offers it. */
export const CashClosing = ({ onClose }: { onClose: () => void }) =>
  FRAME_PARTS.cashClosing && <LazyPage component={FRAME_PARTS.cashClosing} props={{ onClose }} fallback={null} />;
