import { createStore } from "zustand/vanilla";
import { wait } from "@/core/lib/wait";
import { notifStore, toast } from "@/core/notify/notifStore";
import { isPaid } from "@/core/orders/orderActs";
import { amountToPay } from "@/core/orders/owedFor";
import { fetchOrder } from "@/core/orders/service/orderService";
import { onLogout } from "@/core/session/restaurantSession";
import { trainingModeStore } from "@/core/training/trainingMode";
import { formatMoney, tr } from "@/i18n";
import { tellTicketsToCheck } from "@/payments/collect/messages/tellTicketsToCheck";
import { type EarlierPayment, leftBookings, resumeBooking } from "@/payments/collect/resumeCollections";
import { CartStore } from "../../cart/CartStore";
import { checkoutStore } from "../checkoutStore";
import { SALE_COLLECTOR } from "../collectSale";
import { recordOfflineSale } from "../offlineSale";
import { buildRegisterOrderPayload, type Sale, type SentSale, takeSale } from "../sale";
import { clearSoldCart, isCartHere } from "./endedSales";
import { orderIdOf } from "./saleKey";

/** What the person at the till says of it: "later" when they do not know either. */
export type EarlierAnswer = "paid" | "unpaid" | "later";

interface Question {
  /** What the customer may have paid. */
  amount: number;
  answer: (answer: EarlierAnswer) => void;
}

/** Asked while the server cannot say whether the cart was paid before the page was loaded anew. */
export const earlierPaymentStore = createStore<{ question: Question | null }>()(() => ({ question: null }));

onLogout(() => earlierPaymentStore.getState().question?.answer("later"));

/** Nobody waits longer for a server that may be away. */
const PATIENCE_MS = 3000;

/** The payment of this very cart that an earlier page was taking. */
function earlierPayment() {
  const left = leftBookings().find(({ collector, work }) => collector === SALE_COLLECTOR && isCartHere(work as Sale));
  const order = left?.payments[0]?.order;
  return left && order ? { id: left.id, sale: left.work as SentSale, order } : undefined;
}

const ask = (amount: number): Promise<EarlierAnswer> =>
  new Promise((resolve) => {
    const answer = (given: EarlierAnswer) => {
      earlierPaymentStore.setState({ question: null });
      resolve(given);
    };

    earlierPaymentStore.setState({ question: { amount, answer } });
  });

/**
 * Before money is taken for a cart, or it goes to a table: an earlier page may have taken the money already. What was
 * paid leaves the cart; the rest is sold as usual. False when nothing is to be sold now.
 */
export async function maySellCart(): Promise<boolean> {
  const earlier = trainingModeStore.getState().isTraining ? undefined : earlierPayment();
  if (!earlier) return true;

  const state = await Promise.race([resumeBooking(earlier.id), wait(PATIENCE_MS).then((): EarlierPayment => "open")]);
  const hasRest = () => CartStore.getState().items.length > 0;
  if (state !== "open") return hasRest();

  const answer = await ask(amountToPay(earlier.order));
  if (answer !== "later") notifStore.getState().settleNotif(earlier.order.id);
  if (answer !== "paid") return answer === "unpaid";

  // The sale is made like one without the server, which counts it once whatever it knows of it.
  recordOfflineSale(earlier.sale);
  return hasRest() && !isCartHere(earlier.sale);
}

export const hasEarlierPayment = (): boolean => earlierPayment() !== undefined;

/** An order that stayed unpaid here may have been collected from a list: its lines are not sold once more. */
export async function endSaleOfKey(): Promise<void> {
  if (hasEarlierPayment() || trainingModeStore.getState().isTraining || CartStore.getState().items.length === 0) return;

  const sale = takeSale("COUNTER");
  const built = buildRegisterOrderPayload(sale);
  const orderId = "error" in built ? undefined : orderIdOf(built.orderPayload, sale.cart.id);
  const order = orderId && (await fetchOrder(orderId).catch(() => undefined));
  // Whoever pays it meanwhile learns the same from the server.
  if (!order || !isPaid(order) || checkoutStore.getState().isProcessing) return;

  clearSoldCart(sale);
  tellTicketsToCheck(order);
}

/** Ends the sale of this cart if it was paid. As long as nobody can tell, the person at the till is told so. */
export async function endEarlierPayment(): Promise<void> {
  const earlier = trainingModeStore.getState().isTraining ? undefined : earlierPayment();
  if (!earlier) return;

  const { id, order } = earlier;
  const state = await resumeBooking(id);
  if (state === "unpaid") notifStore.getState().settleNotif(order.id);
  if (state !== "open") return;

  const p0 = formatMoney(amountToPay(order));
  toast(
    tr(
      "Cette vente ({{p0}}) a peut-être été encaissée juste avant le rechargement de la page. La caisse le vérifie dès que le serveur répond.",
      { p0 },
    ),
    "warning",
    // The till asks before it takes money for this cart once more: nobody has to keep it in mind.
    { topic: order.id },
  );
}
