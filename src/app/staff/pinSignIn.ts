import { whileServerAnswers } from "@/core/connection/serverSilence";
import { reportError } from "@/core/errors/reportError";
import { failedAnswer, isNetworkError } from "@/core/http/failures";
import { notifStore } from "@/core/notify/notifStore";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { authStore } from "@/core/session/authStore";
import {
  checkPinOffline,
  digestPin,
  forgetRefusedPin,
  keepPinCheck,
  membersWithPinHere,
} from "@/core/staff/offlinePin";
import { staffLockStore } from "@/core/staff/staffLockStore";
import {
  fetchStaff,
  pinLogin,
  resetStaffPin,
  setStaffPinWithPassword,
  staffApiErrorText,
  type StaffMember,
} from "@/core/staff/staffService";
import { tr } from "@/i18n";
import type { Approval } from "./lockViews";

/** What the PIN pad shows, or nothing when all went well. */
export type PinProblem = string | undefined;

const open = (name: string) => {
  staffLockStore.getState().unlock();
  notifStore.getState().addNotif(tr("Bonjour {{p0}}", { p0: name }), "success");
};

/** Without the server everybody goes on who has used a PIN on this till, each in a session of their own. */
export async function continueOffline(member: StaffMember, pin: string): Promise<PinProblem> {
  const signedIn = authStore.getState().user;
  if (!signedIn || !membersWithPinHere(signedIn).some(({ id }) => id === member.id))
    return tr("Serveur injoignable. Réessayez dans un instant.");

  const result = await checkPinOffline(signedIn, member.id, pin);
  if (result === "lockedOut") return tr("Trop d'essais. Patientez quelques minutes avant de recommencer.");
  if (result === "wrong") return tr("Code PIN incorrect");

  const { token: current, apiUrl, setAuth } = authStore.getState();
  if (!current) return undefined;

  if (result.token) {
    setAuth(result.token, result.user, apiUrl);
    permissionsStore.getState().setMine(null);
  }

  open(member.name);
  return undefined;
}

export async function signInWithPin(member: StaffMember, pin: string): Promise<PinProblem> {
  const digest = digestPin(pin);
  // Whoever waits for it hears of a failure; after a wrong PIN nobody does.
  digest.catch(() => undefined);

  try {
    const { token, user, pinMark } = await whileServerAnswers(() => pinLogin(member.id, pin));
    const { token: current, apiUrl, setAuth } = authStore.getState();
    // Signed out while the server was thinking: the answer must not bring the session back.
    if (!current) return undefined;

    setAuth(token, user, apiUrl);
    keepPinCheck({ user, token, pinMark }, digest).catch((error: unknown) => reportError("staffLock:digest", error));
    permissionsStore.getState().setMine(null);
    void permissionsStore.getState().load();
    open(member.name);
    return undefined;
  } catch (error) {
    if (isNetworkError(error)) return continueOffline(member, pin);
    const { user } = authStore.getState();

    // The end of the till's own session says nothing about the PIN, and a plain server refuses both alike: whoever it
    // still answers was refused for the PIN.
    if (failedAnswer(error).status === 401 && user)
      fetchStaff()
        .then(() => forgetRefusedPin(user.restaurantId, member.id, pin))
        .catch((failure: unknown) => reportError("staffLock:forget", failure));

    return staffApiErrorText(error, tr("Code PIN incorrect"));
  }
}

/** Stores the member's new PIN. `isRefused` tells that the approval itself was wrong. */
export async function saveNewPin(
  member: StaffMember,
  approval: Approval,
  newPin: string,
): Promise<{ problem: string; isRefused: boolean } | undefined> {
  try {
    if (approval.by === "password") await setStaffPinWithPassword(member.id, approval.password, newPin);
    else await resetStaffPin(member.id, approval.approver.id, approval.pin, newPin);
    notifStore.getState().addNotif(tr("Nouveau code enregistré"), "success");
    return undefined;
  } catch (error) {
    const problem = staffApiErrorText(error, tr("Code non enregistré"));
    notifStore.getState().addNotif(problem, "error");
    return { problem, isRefused: failedAnswer(error).status === 401 };
  }
}
