import { isSameJson } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { withDeposit, withoutDeposits } from "@/tables/rules/sessions";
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
  /** Money for lines that `payItems` marks as paid. */
  recordTablePayment: (tableId: string, leg: PaymentLeg) => void;
  /** Money for no line in particular. */
  recordAmountPayment: (tableId: string, leg: PaymentLeg) => void;
  /** The payment of the guest who is being served. `given`: all that they had handed over, also what they got back. */
  logTablePayment: (tableId: string, record: TablePaymentRecord, given?: readonly PaymentLeg[]) => void;
  /**
   * What that guest has handed over so far: whoever comes back to the table must not ask for it again. `change` gets it
   * as it is by now: another window may have taken money too.
   */
  changeGuestPart: (tableId: string, change: (part: GuestPart | null) => GuestPart | null) => void;
  noteGuestPart: (tableId: string, part: GuestPart | null) => void;
  patchTablePayment: (tableId: string, recordId: string, changes: Partial<TablePaymentRecord>) => void;
  /** A share that is there already is not added again. */
  addLoyaltyShare: (tableId: string, share: TableLoyaltyShare) => void;
  /** Somebody did not pay with it after all. */
  removeLoyaltyShare: (tableId: string, shareKey: string) => void;
  /** All that the table gives, also what guests have paid with their parts. */
  setSessionTip: (tableId: string, amount: number) => void;
  setSessionDiscount: (tableId: string, discount: TableDiscount | null) => void;
  setSessionCreditNote: (tableId: string, creditNote: TableCreditNote | null) => void;
  /** The server has these orders as paid, with these legs. */
  markBackendOrdersConfirmed: (tableId: string, orderIds: readonly string[], legs?: readonly PaymentLeg[]) => void;
  /** So much more of its table's cash stands on this order as a deposit. False when no table has it any more. */
  changeDeposit: (orderId: string, more: number) => boolean;
  /** From now on the table's cash is told without its orders. */
  takeNoDeposit: (tableId: string) => void;
  /** The last money of a table was taken: it is kept with what the server is about to be told of it. */
  startBooking: (
    tableId: string,
    booking: TableBooking,
    payments: readonly PaymentLeg[],
    record?: TablePaymentRecord,
  ) => void;
  /** The server has answered for every order of it. */
  endBooking: (tableId: string) => void;
}

/** What was given after the money of this payment: another window has taken it meanwhile. */
function partAfter(guestPart: GuestPart | undefined, given: readonly PaymentLeg[]): Pick<TableSession, "guestPart"> {
  const legs = guestPart?.legs.slice(given.length) ?? [];
  return guestPart && legs.length > 0 ? { guestPart: { ...guestPart, legs } } : {};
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
    recordTablePayment: (tableId, leg) => {
      if (leg.amount > 0)
        changeSession(tableId, (session) => ({
          ...session,
          pendingPayments: [...(session.pendingPayments ?? []), leg],
        }));
    },

    recordAmountPayment: (tableId, leg) => {
      if (leg.amount <= 0) return;
      changeSession(tableId, (session) => ({
        ...session,
        amountPaid: round2((session.amountPaid ?? 0) + leg.amount - (leg.tip ?? 0)),
        pendingPayments: [...(session.pendingPayments ?? []), leg],
      }));
    },

    logTablePayment: (tableId, record, given = record.legs) =>
      changeSession(tableId, ({ guestPart, countedCash: _counted, ...session }) => ({
        ...session,
        ...partAfter(guestPart, given),
        paymentLog: [...(session.paymentLog ?? []), record],
      })),

    changeGuestPart,
    noteGuestPart: (tableId, part) => changeGuestPart(tableId, () => part),

    patchTablePayment: (tableId, recordId, changes) => {
      if (!latest().sessions[tableId]?.paymentLog?.some(({ id }) => id === recordId)) return;
      changeSession(tableId, (session) => ({
        ...session,
        paymentLog: session.paymentLog?.map((record) => (record.id === recordId ? { ...record, ...changes } : record)),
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
      changeSession(tableId, (session) => ({ ...session, tip: Math.max(0, round2(amount)), tipFromApp: false })),
    setSessionDiscount: (tableId, discount) => changeSession(tableId, (session) => ({ ...session, discount })),
    setSessionCreditNote: (tableId, creditNote) => changeSession(tableId, (session) => ({ ...session, creditNote })),

    markBackendOrdersConfirmed: (tableId, orderIds, legs = []) => {
      if (orderIds.length === 0) return;
      changeSession(tableId, (session) => {
        const { deposits = {} } = session;
        const advances = orderIds.flatMap((id): PaymentLeg[] =>
          deposits[id] ? [{ method: "CASH", amount: deposits[id] }] : [],
        );
        const settled = [...advances, ...legs];

        return {
          ...withoutDeposits(session, orderIds),
          confirmedBackendOrderIds: [...new Set([...(session.confirmedBackendOrderIds ?? []), ...orderIds])],
          ...(settled.length > 0 ? { settledLegs: [...(session.settledLegs ?? []), ...settled] } : {}),
        };
      });
    },

    changeDeposit: (orderId, more) => {
      const session = Object.values(latest().sessions).find((open) => open.backendOrderIds?.includes(orderId));
      if (session && more !== 0) changeSession(session.tableId, (now) => withDeposit(now, orderId, more));
      return session !== undefined;
    },

    takeNoDeposit: (tableId) => changeSession(tableId, (session) => ({ ...session, takesNoDeposit: true })),

    startBooking: (tableId, booking, payments, record) =>
      changeSession(tableId, ({ guestPart, countedCash: _counted, ...session }) => ({
        ...session,
        ...partAfter(guestPart, payments),
        booking,
        pendingPayments: [...(session.pendingPayments ?? []), ...payments.filter(({ amount }) => amount > 0)],
        ...(record ? { paymentLog: [...(session.paymentLog ?? []), record] } : {}),
      })),
    endBooking: (tableId) => changeSession(tableId, ({ booking: _done, ...session }) => session),
  };
}
