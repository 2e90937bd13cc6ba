import { unlockOwnerAccess, verifyOwnerPin } from "@/core/access/ownerAccess";
import { tr } from "@/i18n";

/** A right code opens the back office of the whole till for a while. */
export async function giveOwnerCode(code: string): Promise<boolean> {
  const isRight = await verifyOwnerPin(code);
  if (isRight) unlockOwnerAccess();
  return isRight;
}

export const wrongOwnerCode = (): string => tr("Code patron incorrect");
