import { reportError } from "@/core/errors/reportError";
import { CallError } from "@/core/http/call";
import { requireServerBack } from "@/core/http/health";
import { createPause, wait } from "@/core/lib/wait";
import type { AdminMutation } from "./adminOfflineDb";
import { isOfMenu, isWaiting, readOurs, replayAdminMutations, serverIdsOf } from "./adminReplay";
import { resolveOfflineTempBody, tempIdsOf } from "./tempIds";

// What an order needs of the edits that still wait on this device.

const LOOK_MS = 100;
/** Three seconds: what the guests have paid must arrive, whatever becomes of an edit. */
const MAX_LOOKS = 30;
/** Hundreds of sales may follow the one that has waited in vain. */
const IMPATIENCE_MS = 30_000;
const impatience = createPause();

/** Has these edits sent first. False when that would take longer than an order may wait. */
async function areSent(isNeeded: (edit: AdminMutation) => boolean): Promise<boolean> {
  const isOpen = async () => {
    // A device that keeps no edits sells all the same.
    const edits = await readOurs().catch(() => []);
    // What builds on a refused record goes nowhere before somebody has decided about that.
    const refused = edits.flatMap((edit) => (isWaiting(edit) ? [] : (edit.tempId ?? [])));
    const isStuck = ({ path, data }: AdminMutation) => tempIdsOf(path, data).some((id) => refused.includes(id));
    return edits.some((edit) => isNeeded(edit) && isWaiting(edit) && !isStuck(edit));
  };

  if (!(await isOpen())) return true;

  try {
    await requireServerBack();
  } catch {
    // The order finds out by itself: what the server says of its health is no refusal of a sale.
    return false;
  }

  for (let looks = 0; looks < MAX_LOOKS && impatience.leftMs() === 0; looks += 1) {
    void replayAdminMutations().catch((error: unknown) => reportError("OfflineAdminSync:syncFailed", error));
    await wait(LOOK_MS);
    if (!(await isOpen())) return true;
  }

  if (impatience.leftMs() === 0) impatience.begin(IMPATIENCE_MS);
  return false;
}

/** Has a sale meet the menu at which it was made, on this device, while the server was away. */
export const sendMenuOf = (soldAt: string): Promise<unknown> =>
  areSent((edit) => isOfMenu(edit) && edit.createdAt < soldAt);

/** The order is about a record that the server does not have yet: it can follow later, like one without an answer. */
export class CreationWaits extends CallError {
  constructor() {
    super("Network Error", "ERR_NETWORK");
  }
}

/** What is sent of an order, with the server's own ids for what was created here while that was away. */
export async function asServerKnows<T>(body: T): Promise<T> {
  const ids = tempIdsOf("", body);
  if (ids.length === 0) return body;
  if (!(await areSent(({ tempId = "" }) => ids.includes(tempId)))) throw new CreationWaits();
  return resolveOfflineTempBody(body, await serverIdsOf(ids)) as T;
}
