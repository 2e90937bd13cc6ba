import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import type { Order } from "@/core/orders/order";
import { amountToPay } from "@/core/orders/owedFor";
import type { PaymentTerms } from "@/core/payments/counterPayments";
import type { LoyaltyResult } from "@/core/payments/loyaltyResult";
import type { CheckoutMethod, PaymentDetails } from "@/core/payments/paymentDetails";

/** How one order is paid. Several means are the legs of a "MIXED" payment: see `normalizeCheckoutPayment`. */
export interface OrderPayment {
  /** On the server, its payment opened. */
  order: Order;
  method: CheckoutMethod;
  details?: PaymentDetails;
  /** What the person saw is owed. Without it, what the order says. */
  expected?: number;
  /** The table at which it is paid: an order that is open there is paid nowhere else. */
  tableId?: string;
  /** It was chosen from a list, which may not show yet that a colleague had its money. */
  isListed?: true;
  /** What a change of the order, which is paid already, costs more. Without it the order itself is paid. */
  balance?: number;
}

/** What the server is told of the sum on the screen: it refuses to book another one. */
export const termsOf = ({
  order,
  expected = order.due && amountToPay(order),
  tableId,
}: OrderPayment): PaymentTerms => ({
  ...(expected === undefined ? {} : { expected }),
  ...(tableId ? { tableId } : {}),
});

/** What happened since to a payment that an earlier page left behind. */
export interface LeftBehind {
  /** The device had lost it, and its copy may be a moment old: it may have been ended before. */
  isDoubted?: boolean;
  /** Nobody could say whether it was paid, and the same things were sold once more. */
  isPaidAgain?: boolean;
}

/** Money taken from a customer at one moment, for one order or for several. */
export interface Collection<Work = unknown> {
  /** Made once: also the id of its card charge. */
  id: string;
  restaurantId: string;
  /** Which collector asked for it, and ends it. */
  collector: string;
  /** What the collector needs for that after a reload too: plain data. */
  work: Work;
  payments: OrderPayment[];
  /** What the till's own terminal takes, in one charge for all the orders; 0 when no card is charged by the till. */
  cardAmount: number;
  /** Nobody waits at the till for its end any more: the next customer is being served. */
  isSetAside?: boolean;
  /** Its card has paid, and the kitchen had the orders before the server could book that. */
  isCooked?: boolean;
  /** An earlier page took the money, and was closed before it knew that it was booked. */
  earlier?: LeftBehind;
}

export const isAbout = ({ payments }: Collection, orderId: string): boolean =>
  payments.some(({ order }) => order.id === orderId);

/** What people know its orders by. */
export const numbersOf = (
  { payments }: { payments: readonly Pick<OrderPayment, "order">[] },
  numberOf: (order: Order) => string = getDisplayOrderNumber,
): string => payments.map(({ order }) => numberOf(order)).join(" + ");

/**
 * Who took the money of a paid order.
 * "here": this payment did.
 * "here, unread": so it did, but the paid order could not be read, and a receipt could be wrong.
 * "before": an attempt whose answer was lost, or somebody else.
 * "perhaps here": the same, where a plain server cannot say whether it was an attempt of this till: nobody may have
 * printed.
 */
export type Taken = "here" | "here, unread" | "before" | "perhaps here";

/** What the server made of the payment of one order. */
export type Booking = OrderPayment &
  (
    | {
        state: "paid";
        /** As it stands now. */
        paid: Order;
        loyalty?: LoyaltyResult | undefined;
        taken: Taken;
      }
    /** The server calls it confirmed, and yet it is not simply paid. */
    | { state: "unsettled"; problem: string }
    /**
     * It still awaits its payment. "later": the same again may succeed, and a charged card is booked then by itself.
     * "unknown": a balance that a plain server may have booked, and only a person can find out.
     */
    | { state: "unconfirmed"; error: unknown; answer: "later" | "unknown"; dearerBy?: undefined }
    | {
        state: "unconfirmed";
        error: unknown;
        answer: "refused";
        /**
         * What the order costs more than the card has paid, when a colleague changed it meanwhile; negative when it
         * costs less.
         */
        dearerBy?: number;
      }
  );

/** The server has not answered: it may have booked it. */
export const isSilent = (booking: Booking): boolean => booking.state === "unconfirmed" && booking.answer === "later";

export type PaidBooking = Extract<Booking, { state: "paid" }>;

export type Outcome =
  /** The money is there. One entry an order, in their order; `transaction` names the card payment. */
  | { state: "booked"; bookings: Booking[]; transaction?: string }
  /**
   * No card was charged, and nothing is booked. `isStale`: not the terminal refused, the order is no longer what was on
   * the screen.
   */
  | { state: "refused"; reason: string; isStale?: true }
  /** Nobody knows whether the card was charged. The till goes on asking, and books what it paid by itself. */
  | { state: "unknown" };

/** It was paid already when this payment came. */
export const wasPaidBefore = ({ taken }: PaidBooking): boolean => taken === "before" || taken === "perhaps here";

export const paidBookings = (outcome: Outcome): PaidBooking[] =>
  outcome.state === "booked" ? outcome.bookings.filter((booking) => booking.state === "paid") : [];

/** True when nothing of it is left to collect. */
export const isAllPaid = (outcome: Outcome): boolean =>
  outcome.state === "booked" && outcome.bookings.every(({ state }) => state === "paid");

export interface Collector<Work> {
  /**
   * What follows the money: the drawer, the prints, the lists, what the person is told (`tellTrouble` has the words for
   * what went wrong). Every end comes through here, also of a collection that an earlier page began.
   */
  end: (collection: Collection<Work>, outcome: Outcome) => void | Promise<void>;
  /** After a reload its customer still stands there: the feature itself goes on with it, through `resumeWaiting`. */
  isWaitedFor?: true;
}

const collectors = new Map<string, Collector<never>>();

/** Once, when the feature's code is loaded. */
export function defineCollector<Work>(name: string, collector: Collector<Work>): void {
  collectors.set(name, collector as Collector<never>);
}

/** Nothing when the code of that feature has not been loaded on this page yet. */
export const collectorOf = ({ collector }: Collection): Collector<unknown> | undefined =>
  collectors.get(collector) as Collector<unknown> | undefined;
