import { randomUUID } from "node:crypto";
import { z } from "zod";
import { isPaid } from "@/core/orders/orderActs";
import { ApiError } from "../kernel/errors";
import type { Kind, Store } from "../kernel/store";
import type { Kinds } from "../model";
import { hasSimulator, tpeSettings } from "./config";
import { simulatePayment } from "./simulator";

export const tpePaymentRequest = z.object({
  orderId: z.string().min(1).max(200),
  orderNumber: z.union([z.string().max(100), z.number()]).transform(String),
  /** In cents. */
  amount: z.number().int().positive().max(100_000_000),
  currency: z.string().length(3),
  /** Made once for a charge: the same id again asks what became of it. */
  requestId: z.string().min(1).max(200).nullish(),
  /** The difference that a change of a paid order costs. */
  isAdjustment: z.boolean().nullish(),
});

interface TpePayment extends Omit<z.infer<typeof tpePaymentRequest>, "requestId"> {
  id: string;
  createdAt: string;
  /** Asked about before it arrived: the till has given it up, so it must not charge anybody when it does. */
  isVoid?: true;
  isAccepted: boolean;
  /** False: the terminal's answer never comes, only a question finds it. */
  answers: boolean;
  decidedAt: string;
  transactionId: string;
}

/** How often a waiting call looks at the clock: a terminal takes as long as the customer does. */
const POLL_MS = 100;

const wait = (ms: number) =>
  new Promise((resolve) => {
    setTimeout(resolve, ms).unref();
  });

/** The card payments of a restaurant, by the id that the till gave each of them. */
export class TpePayments {
  private readonly payments: Kind<TpePayment>;

  constructor(
    private readonly store: Store,
    private readonly kinds: Kinds,
    private readonly now: () => Date,
  ) {
    this.payments = store.kind("tpe-payment", {
      state: (payment) => payment.orderId,
      at: (payment) => payment.createdAt,
    });
  }

  /** Starts a payment, or finds the one that this request or order has already. */
  start(
    restaurantId: string,
    { requestId, ...request }: z.infer<typeof tpePaymentRequest>,
  ): { id: string; isNew: boolean } {
    const known = requestId ? this.payments.find(restaurantId, requestId) : undefined;
    if (known?.isVoid) throw new ApiError(409, "TPE_REQUEST_VOID", "Cette demande de paiement carte a été abandonnée.");
    if (known) return { id: known.id, isNew: false };

    if (!request.isAdjustment) {
      const order = this.kinds.orders.find(restaurantId, request.orderId);
      if (order && isPaid(order))
        throw new ApiError(409, "ORDER_ALREADY_CONFIRMED", "Cette commande est déjà encaissée.");
    }

    const earlier = this.unbooked(restaurantId, request.orderId);
    if (earlier && !this.isDecided(earlier))
      throw new ApiError(409, "TPE_PAYMENT_PENDING", "Un paiement carte est déjà en cours pour cette commande.");
    if (earlier?.amount === request.amount) return { id: earlier.id, isNew: false };
    if (earlier)
      throw new ApiError(
        409,
        "TPE_ALREADY_CHARGED",
        "La carte a déjà été débitée d'un autre montant pour cette commande : remboursez-le depuis le TPE.",
      );

    if (tpeSettings(this.store, restaurantId).provider !== "simulator" || !hasSimulator(restaurantId)) {
      throw new ApiError(409, "TPE_UNAVAILABLE", "Ce serveur ne pilote pas ce terminal de paiement.");
    }

    const now = this.now();
    const { id } = this.payments.put(restaurantId, {
      ...request,
      id: requestId ?? randomUUID(),
      createdAt: now.toISOString(),
      transactionId: `SIM-${randomUUID().slice(0, 8).toUpperCase()}`,
      ...simulatePayment(this.store, restaurantId, request.amount, now),
    });

    return { id, isNew: true };
  }

  /** Waits for the terminal. The till gives up first when no answer ever comes. */
  async answer(restaurantId: string, { id, isNew }: { id: string; isNew: boolean }, isGone: () => boolean) {
    for (;;) {
      if (isGone()) return {};
      const payment = this.payments.get(restaurantId, id);
      if ((payment.answers || !isNew) && this.isDecided(payment)) return this.result(payment);
      await wait(POLL_MS);
    }
  }

  /** What became of a payment. One that never arrived cannot arrive any more. */
  lookUp(restaurantId: string, id: string, orderId: string) {
    const known = this.payments.find(restaurantId, id);

    if (!known) {
      const at = this.now().toISOString();
      const nothing = {
        orderNumber: "",
        amount: 0,
        currency: "",
        isAccepted: false,
        answers: false,
        transactionId: "",
      };

      this.payments.put(restaurantId, { ...nothing, id, orderId, isVoid: true, createdAt: at, decidedAt: at });
    }

    if (!known || known.isVoid) return { state: "NONE" };
    return this.isDecided(known) ? { state: "DONE", result: this.result(known) } : { state: "PENDING" };
  }

  private isDecided({ decidedAt }: TpePayment): boolean {
    return decidedAt <= this.now().toISOString();
  }

  /** A payment of the order that is under way, or that was taken and stands in no account yet. */
  private unbooked(restaurantId: string, orderId: string): TpePayment | undefined {
    const booked = new Set(this.kinds.payments.list(restaurantId, { state: orderId }).map((leg) => leg.transactionId));
    const mayBeTaken = (payment: TpePayment) => payment.isAccepted || !this.isDecided(payment);

    return this.payments
      .list(restaurantId, { state: orderId })
      .find((payment) => !payment.isVoid && !booked.has(payment.transactionId) && mayBeTaken(payment));
  }

  private result({ isAccepted, transactionId, id }: TpePayment) {
    return isAccepted
      ? { success: true, transactionId, providerPaymentId: id, cardBrand: "VISA", cardLast4: "4242" }
      : { success: false, transactionId: null, providerPaymentId: null, errorMessage: "Paiement refusé par la banque" };
  }
}
