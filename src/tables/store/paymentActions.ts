import { isSameJson } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { isOrderOf } from "@/tables/rules/money";
import { withDeposit, withPaidOrder } from "@/tables/rules/sessions";
import type { StateAccess } from "./stateAccess";
import type {
  GuestPart,
  PaymentLeg,
  TableBooking,
  TableCreditNote,
  TableDiscount,
  TableLoyaltyShare,
  TablePaymentRecord,
  TableSession,
} from "./tableData";

/** What was taken at a table before it is settled, and what was taken off its bill. */
export interface PaymentActions {
  /**
   * The guest who is being served has paid for what the payment selects. `given`: all that they had handed over, also
   * what they got back.
   */
  addPayment: (tableId: string, payment: TablePaymentRecord, given?: readonly PaymentLeg[]) => void;
  /**
   * What that guest has handed over so far: whoever comes back to the table must not ask for it again. `change` gets it
   * as it is by now: another window may have taken money too.
   */
  changeGuestPart: (tableId: string, change: (part: GuestPart | null) => GuestPart | null) => void;
  noteGuestPart: (tableId: string, part: GuestPart | null) => void;
  patchPayment: (tableId: string, paymentId: string, changes: Partial<TablePaymentRecord>) => void;
  /** A share that is there already is not added again. */
  addLoyaltyShare: (tableId: string, share: TableLoyaltyShare) => void;
  /** Somebody did not pay with it after all. */
  removeLoyaltyShare: (tableId: string, shareKey: string) => void;
  /** All that the table gives, also what guests have paid with their parts. */
  setSessionTip: (tableId: string, amount: number) => void;
  setSessionDiscount: (tableId: string, discount: TableDiscount | null) => void;
  setSessionCreditNote: (tableId: string, creditNote: TableCreditNote | null) => void;
  /** The server has this order as paid with the table's money: beside its deposit, with these legs. */
  payOrder: (tableId: string, orderId: string, tip: number, legs: readonly PaymentLeg[]) => void;
  /** So much more of its table's cash stands on this order as a deposit. False when no table has it any more. */
  changeDeposit: (orderId: string, more: number) => boolean;
  /** From now on the table's cash is told without its orders. */
  takeNoDeposit: (tableId: string) => void;
  /** The last money of a table was taken, and the server is about to be told of it. */
  startBooking: (tableId: string, booking: TableBooking) => void;
  /** The server has answered for every order of it. */
  endBooking: (tableId: string) => void;
}

/** What was given after this payment, in another window, is the next one's. */
function withPayment(
  { guestPart, ...session }: TableSession,
  payment: TablePaymentRecord,
  given: readonly PaymentLeg[],
): TableSession {
  const legs = guestPart?.legs.slice(given.length) ?? [];
  const { counted: _told, isLast: _was, ...part } = guestPart ?? { units: {} };

  return {
    ...session,
    ...(legs.length > 0 ? { guestPart: { ...part, legs } } : {}),
    payments: [...session.payments, payment],
  };
}

export function paymentActions({ latest, changeSession }: StateAccess): PaymentActions {
  const changeGuestPart: PaymentActions["changeGuestPart"] = (tableId, update) => {
    const known = latest().sessions[tableId]?.guestPart ?? null;
    const part = update(known);
    if (isSameJson(known, part)) return;
    changeSession(tableId, ({ guestPart: _former, ...session }) => ({
      ...session,
      ...(part ? { guestPart: part } : {}),
    }));
  };

  return {
    addPayment: (tableId, payment, given = payment.legs) =>
      changeSession(tableId, (session) => withPayment(session, payment, given)),

    changeGuestPart,
    noteGuestPart: (tableId, part) =>
      changeGuestPart(tableId, (known) => part && { ...(known?.counted ? { counted: known.counted } : {}), ...part }),

    patchPayment: (tableId, paymentId, changes) => {
      if (!latest().sessions[tableId]?.payments.some(({ id }) => id === paymentId)) return;
      changeSession(tableId, (session) => ({
        ...session,
        payments: session.payments.map((payment) => (payment.id === paymentId ? { ...payment, ...changes } : payment)),
      }));
    },

    addLoyaltyShare: (tableId, share) => {
      if (latest().sessions[tableId]?.loyaltyShares?.some(({ shareKey }) => shareKey === share.shareKey)) return;
      changeSession(tableId, (session) => ({ ...session, loyaltyShares: [...(session.loyaltyShares ?? []), share] }));
    },

    removeLoyaltyShare: (tableId, shareKey) =>
      changeSession(tableId, (session) => ({
        ...session,
        loyaltyShares: session.loyaltyShares?.filter((share) => share.shareKey !== shareKey),
      })),

    setSessionTip: (tableId, amount) =>
      changeSession(tableId, ({ tipFromApp: _former, ...session }) => ({
        ...session,
        tip: Math.max(0, round2(amount)),
      })),
    setSessionDiscount: (tableId, discount) => changeSession(tableId, (session) => ({ ...session, discount })),
    setSessionCreditNote: (tableId, creditNote) => changeSession(tableId, (session) => ({ ...session, creditNote })),

    payOrder: (tableId, orderId, tip, legs) =>
      changeSession(tableId, (session) => withPaidOrder(session, orderId, tip, "here", legs)),

    changeDeposit: (orderId, more) => {
      const session = Object.values(latest().sessions).find((open) => isOrderOf(open, orderId));
      if (session && more !== 0) changeSession(session.tableId, (now) => withDeposit(now, orderId, more));
      return session !== undefined;
    },

    takeNoDeposit: (tableId) => changeSession(tableId, (session) => ({ ...session, takesNoDeposit: true })),

    startBooking: (tableId, booking) => changeSession(tableId, (session) => ({ ...session, booking })),
    endBooking: (tableId) => changeSession(tableId, ({ booking: _done, ...session }) => session),
  };
}
