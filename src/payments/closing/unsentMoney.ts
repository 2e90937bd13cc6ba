import { hasAdminOfflineDb, listAdminMutations } from "@/core/adminQueue/adminOfflineDb";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { round2 } from "@/core/lib/money";
import { wait } from "@/core/lib/wait";
import { cachedOrder } from "@/core/orders/service/orderCaches";
import { signedInRestaurant } from "@/core/session/authStore";
import { isSameRestaurant } from "@/core/session/restaurantSession";
import { formatMoney, tr } from "@/i18n";
import { sumOfLegs } from "@/tables/rules/money";
import { tableStore } from "@/tables/store/tableStore";
import { labelOfTable } from "@/tables/tableName";
import { allMoneyInHand, paidByCard } from "../collect/inHand/moneyInHand";
import { countUnbookedCharges } from "../collect/openCollections";
import { sumOf } from "../split/splitPayment";

const LOOK_MS = 200;
/**
 * What is under way already is followed by another run: for so long nothing may have moved before this till gives up.
 */
const STILL_MS = 3000;

const toSettle: Array<() => Promise<unknown>> = [];

/** What is to be booked before a drawer is closed, and would wait for somebody otherwise. */
export const settleBeforeClosing = (work: () => Promise<unknown>): void => void toSettle.push(work);

/** Sales, paid tables, cards and cash movements of this till that are on their way to the server. */
async function countOnTheirWay(): Promise<number> {
  const restaurantId = signedInRestaurant() ?? null;
  const { offlineQueue, rejectedOfflineOrders } = ConnectionStore.getState();
  const sales = [...offlineQueue, ...rejectedOfflineOrders].filter(({ payload }) =>
    isSameRestaurant(payload.restaurantId, restaurantId),
  );
  const tables = Object.values(tableStore.getState().sessions).filter(({ booking }) => booking);
  const edits = hasAdminOfflineDb() ? await listAdminMutations().catch(() => []) : [];
  const movements = edits.filter(
    (edit) => edit.entityKind === "cashMovement" && (edit.restaurantId ?? restaurantId) === restaurantId,
  );

  return sales.length + tables.length + movements.length + countUnbookedCharges();
}

/**
 * What guests have given of a bill that is not paid whole, each with its sum. It lies in the drawer, and nobody sends
 * it: it is booked by whoever ends that payment.
 */
export function unfinishedPayments(): string[] {
  const orders = allMoneyInHand().map((money) => {
    const order = cachedOrder(money.orderId);
    const amount = round2(sumOf(money.parts) + paidByCard(money));
    return [order ? `#${getDisplayOrderNumber(order)}` : tr("Commande"), amount] as const;
  });
  const tables = Object.values(tableStore.getState().sessions).flatMap(({ tableId, booking, guestPart }) => {
    const amount = booking || !guestPart ? 0 : sumOfLegs(guestPart.legs);
    return amount > 0 ? [[labelOfTable(tableId), amount] as const] : [];
  });

  return [...orders, ...tables].map(([name, amount]) => `${name} (${formatMoney(amount)})`);
}

/**
 * Sends what this till took while its server was away. Whoever counts a drawer does so as soon as the server is back,
 * and a closing that is there first has none of that money. The answer is how much would be missing in its Z.
 */
export async function sendUnsentMoney(): Promise<number> {
  await Promise.allSettled(toSettle.map((work) => work()));
  let left = await countOnTheirWay();
  // Not waited for: a card of which nobody knows whether it was charged asks the person, maybe for long.
  if (left > 0) void goOnWithAll();

  for (let still = 0; left > 0 && still < STILL_MS; still += LOOK_MS) {
    await wait(LOOK_MS);
    const now = await countOnTheirWay();
    if (now < left || ConnectionStore.getState().isProcessingQueue) still = 0;
    left = now;
  }

  return left + unfinishedPayments().length;
}
