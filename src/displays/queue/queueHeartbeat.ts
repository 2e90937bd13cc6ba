import { heartbeatPlatform } from "@/core/device/heartbeat";
import { uuid } from "@/core/lib/ids";
import { storage } from "@/core/lib/storage";
import { APP_VERSION } from "@/core/product/product";
import { authStore } from "@/core/session/authStore";

/** Not the till's: a board in a window beside the till would take its place in the list of devices. */
const IDENTIFIER_KEY = "caisse_queue_board_id";

function boardIdentifier(): string {
  const known = storage.get(IDENTIFIER_KEY);
  if (known) return known;

  const made = uuid();
  storage.set(IDENTIFIER_KEY, made);
  return made;
}

/** Tells the server that this board is there. A failure concerns nobody who looks at it. */
export async function announceQueueBoard(server: string, token: string): Promise<void> {
  const body = {
    type: "QUEUE_DISPLAY",
    identifier: boardIdentifier(),
    name: "File d'attente",
    platform: heartbeatPlatform(),
    appVersion: APP_VERSION,
  };
  // Without the till's own client, whose refusals end the session of the till beside it.
  // oxlint-disable-next-line no-restricted-globals
  const answer = await fetch(`${server}/api/device/heartbeat`, {
    method: "POST",
    headers: { authorization: `Bearer ${token}`, "content-type": "application/json" },
    body: JSON.stringify(body),
  }).catch(() => undefined);
  // A board that hangs there for months outlives its session otherwise.
  const renewed = answer?.ok && answer.headers.get("x-renewed-token");
  if (renewed && authStore.getState().token === token) authStore.getState().setToken(renewed);
}
