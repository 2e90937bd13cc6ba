import { hasAdminOfflineDb, listAdminMutations } from "@/core/adminQueue/adminOfflineDb";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { wait } from "@/core/lib/wait";
import { signedInRestaurant } from "@/core/session/authStore";
import { isSameRestaurant } from "@/core/session/restaurantSession";
import { tableStore } from "@/tables/store/tableStore";
import { allMoneyInHand } from "../collect/inHand/moneyInHand";
import { countUnbookedCharges } from "../collect/openCollections";

const LOOK_MS = 200;
/**
 * What is under way already is followed by another run: for so long nothing may have moved before this till gives up.
 */
const STILL_MS = 3000;

/** Sales, paid tables, cards and cash movements of this till that are not yet at the server. */
async function countUnsent(): Promise<number> {
  const restaurantId = signedInRestaurant() ?? null;
  const { offlineQueue, rejectedOfflineOrders } = ConnectionStore.getState();
  const sales = [...offlineQueue, ...rejectedOfflineOrders].filter(({ payload }) =>
    isSameRestaurant(payload.restaurantId, restaurantId),
  );
  // What a guest has given of a share lies in the drawer, too. It is booked by whoever comes back to that table.
  const tables = Object.values(tableStore.getState().sessions).filter(
    ({ booking, guestPart }) => booking ?? (guestPart && guestPart.legs.length > 0),
  );
  const edits = hasAdminOfflineDb() ? await listAdminMutations().catch(() => []) : [];
  const movements = edits.filter(
    (edit) => edit.entityKind === "cashMovement" && (edit.restaurantId ?? restaurantId) === restaurantId,
  );

  // So does what friends have paid of an order that others are still to pay.
  return sales.length + tables.length + movements.length + countUnbookedCharges() + allMoneyInHand().length;
}

/**
 * Sends what this till took while its server was away. Whoever counts a drawer does so as soon as the server is back,
 * and a closing that is there first has none of that money. The answer is how much of it could not be sent.
 */
export async function sendUnsentMoney(): Promise<number> {
  let left = await countUnsent();
  if (left === 0) return 0;
  // Not waited for: a card of which nobody knows whether it was charged asks the person, maybe for long.
  void goOnWithAll();

  for (let still = 0; left > 0 && still < STILL_MS; still += LOOK_MS) {
    await wait(LOOK_MS);
    const now = await countUnsent();
    if (now < left || ConnectionStore.getState().isProcessingQueue) still = 0;
    left = now;
  }

  return left;
}
