import { unlockOwnerAccess, verifyOwnerPin } from "@/core/access/ownerAccess";

/** A right code opens the back office of the whole till for a while. */
export async function giveOwnerCode(code: string): Promise<boolean> {
  const isRight = await verifyOwnerPin(code);
  if (isRight) unlockOwnerAccess();
  return isRight;
}

/** Shown as written in every language. */
export const WRONG_OWNER_CODE = "Code patron incorrect";
