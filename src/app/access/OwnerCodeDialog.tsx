import { unlockOwnerAccess } from "@/core/access/ownerAccess";
import { verifyOwnerPin } from "@/core/access/ownerPin";
import { tr } from "@/i18n";
import { OwnerPinDialog } from "./OwnerPinDialog";

export interface OwnerCodeDialogProps {
  title: string;
  description: string;
  onSuccess: () => void;
  onClose: () => void;
}

/** A right code opens the back office of the whole till for a while. */
async function giveOwnerCode(code: string): Promise<boolean> {
  const isRight = await verifyOwnerPin(code);
  if (isRight) unlockOwnerAccess();
  return isRight;
}

/** Asks for the owner's code. */
export const OwnerCodeDialog = ({ title, description, onSuccess, onClose }: OwnerCodeDialogProps) => (
  <OwnerPinDialog
    title={title}
    description={description}
    minDigits={4}
    maxDigits={4}
    errorText={tr("Code patron incorrect")}
    verify={giveOwnerCode}
    onSuccess={onSuccess}
    onCancel={onClose}
  />
);
