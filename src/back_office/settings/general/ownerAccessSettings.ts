import {
  disableOwnerAccess,
  getOwnerAccessState,
  type OwnerAccessState,
  setOwnerAccessEnabled,
} from "@/core/access/ownerAccess";
import { setOwnerPin, verifyOwnerPin } from "@/core/access/ownerPin";
import { tr } from "@/i18n";
import type { Message } from "./MessageLine";

export interface OwnerAccessForm {
  enabled: boolean;
  pin: string;
  pinConfirm: string;
}

type OwnerAccessAction =
  | { kind: "disable" }
  | { kind: "enable-without-pin-change" }
  | { kind: "save-pin"; pin: string }
  | { kind: "error"; message: string };

export function decideOwnerAccessAction(
  { enabled, pin, pinConfirm }: OwnerAccessForm,
  hasExistingPin: boolean,
): OwnerAccessAction {
  if (!enabled) return { kind: "disable" };
  if (hasExistingPin && !pin && !pinConfirm) return { kind: "enable-without-pin-change" };
  if (!/^\d{4}$/.test(pin))
    return { kind: "error", message: tr("Le code patron doit contenir exactement 4 chiffres.") };

  return pin === pinConfirm
    ? { kind: "save-pin", pin }
    : { kind: "error", message: tr("Les deux codes ne correspondent pas.") };
}

/** While the lock is on, only whoever knows its code changes it or takes it off. */
export const needsPresentCode = ({ kind }: OwnerAccessAction, stored: OwnerAccessState): boolean =>
  stored.enabled && (kind === "disable" || kind === "save-pin");

/** Carries out what the form asks for. Gives back what to tell the person. */
export async function saveOwnerAccess(form: OwnerAccessForm, presentCode: string): Promise<Message> {
  const stored = getOwnerAccessState();
  const action = decideOwnerAccessAction(form, stored.hasPin);
  if (action.kind === "error") return { kind: "error", text: action.message };
  if (needsPresentCode(action, stored) && !(await verifyOwnerPin(presentCode)))
    return { kind: "error", text: tr("Code patron incorrect") };

  if (action.kind === "disable") {
    disableOwnerAccess();
    return { kind: "success", text: tr("Protection patron desactivee.") };
  }

  if (action.kind === "save-pin") await setOwnerPin(action.pin);
  else setOwnerAccessEnabled(true);
  return { kind: "success", text: tr("Protection patron activee.") };
}
