import { getClient } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { bookOnce, endEntry, isBookedOtherwise, type WritePlan } from "@/core/http/writeOnce";
import { asList, asRecord, asText, isRecord, toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { Order } from "@/core/orders/order";
import { aboutGivenBack, fetchOrder } from "@/core/orders/service/orderService";
import { refundedByTrace } from "@/core/orders/service/tracedRefunds";

export type CreditNoteStatus = "ACTIVE" | "USED" | "EXPIRED";

/** A voucher that the restaurant owes a customer. It may be spent in several purchases. */
export interface CreditNote {
  id: string;
  /** What the customer presents. */
  code: string;
  /** What it was issued for. What it can still pay is `remainingAmount`. */
  amount: number;
  remainingAmount: number;
  status: CreditNoteStatus;
  expiresAt?: string | null;
  usedAt?: string | null;
  /** The last order that it paid. */
  usedOnOrderNumber?: string | null;
  /** The order that it was issued for. */
  orderNumber: string;
  reason: string;
  customer?: { name: string } | null;
  /** The lines that it refunds. */
  itemIds?: string[] | null;
  createdAt: string;
}

export interface CreditNotePage {
  data: CreditNote[];
  total: number;
  page: number;
  totalPages: number;
}

export interface CreditNoteCheck {
  valid: boolean;
  creditNote?: CreditNote;
  /** Why it cannot be spent. */
  message?: string;
}

export interface NewCreditNote {
  orderId: string;
  amount: number;
  reason: string;
  /** When it refunds these lines only. */
  itemIds?: string[];
}

function normalizeCreditNote(value: unknown): CreditNote {
  const note = asRecord(value);
  const amount = toNumber(note.amount);

  return {
    ...(note as unknown as CreditNote),
    amount,
    remainingAmount: note.remainingAmount === undefined ? amount : toNumber(note.remainingAmount),
  };
}

const NOTES = "/api/admin/credit-notes";

const ATTEMPTS = 3;

/**
 * Whether the note was issued for the order, by either of its numbers. The short one was another order's the day
 * before.
 */
export const isNoteOf = ({ orderNumber, displayOrderNumber, createdAt }: Order, note: CreditNote): boolean =>
  [orderNumber, displayOrderNumber].includes(String(note.orderNumber)) &&
  Date.parse(note.createdAt) >= Date.parse(createdAt);

/** A note is known by what it says, among those that the list did not have before. */
function foundAmongNew({ orderId, amount, reason }: NewCreditNote): WritePlan<{ total: number; ids: string[] }> {
  return {
    attempts: ATTEMPTS,
    before: async () => {
      const { total, data } = await listCreditNotes();
      return { total, ids: data.map(({ id }) => id) };
    },
    read: async (before) => {
      const [{ total, data }, order] = await Promise.all([listCreditNotes(), fetchOrder(orderId)]);
      const added = data.filter(({ id }) => !before.ids.includes(id));
      const alike = added.filter((note) => note.reason === reason);
      const creditNote = alike.find((note) => isNoteOf(order, note) && note.amount === amount);
      if (creditNote) return { creditNote };
      // The first page does not show all that is new, or the server words it differently.
      if (total !== before.total + added.length || alike.length > 0) throw new OutcomeUnknown();
      return undefined;
    },
  };
}

/** Issues a credit note. Asked again after a lost answer, it brings the same one: the customer waits for its code. */
export async function createCreditNote(body: NewCreditNote): Promise<CreditNote> {
  const about = aboutGivenBack(body.orderId);
  const note = normalizeCreditNote(asRecord(await bookOnce(NOTES, body, { about }, foundAmongNew(body))).creditNote);
  // Whoever issued it has seen what became of the tries before.
  endEntry(about);
  return note;
}

/** What an order has been given already: credit notes, newest first, and money. */
export interface GivenBackBefore {
  notes: CreditNote[];
  refunded: number;
}

/** The same, if a try to give something back got no answer. Nothing when all is known. */
export async function givenBackUnseen(body: NewCreditNote): Promise<GivenBackBefore | null> {
  if (!isBookedOtherwise(aboutGivenBack(body.orderId), NOTES, body)) return null;

  const [{ data }, order] = await Promise.all([
    getClient().get<unknown>(NOTES, { params: { ours: { orderId: body.orderId } } }),
    fetchOrder(body.orderId),
  ]);
  // A plain server lists the notes of all orders, and its orders do not say what was given back.
  const notes = asList(asRecord(data).data)
    .map(normalizeCreditNote)
    .filter((note) => isNoteOf(order, note));
  const refunded = round2(
    order.refundedAmount === undefined
      ? await refundedByTrace(order.id)
      : notes.reduce((left, { amount }) => left - amount, order.refundedAmount),
  );

  return notes.length > 0 || refunded > 0 ? { notes, refunded } : null;
}

export async function listCreditNotes(
  page = 1,
  limit = 30,
  status: CreditNoteStatus | "ALL" = "ALL",
): Promise<CreditNotePage> {
  const { data } = await getClient().get<unknown>(NOTES, { params: { page, limit, status } });
  const answer = asRecord(data);
  return { ...(answer as unknown as CreditNotePage), data: asList(answer.data).map(normalizeCreditNote) };
}

/** In months; 0: credit notes never expire. */
export async function getCreditNoteValidity(): Promise<number> {
  const { data } = await getClient().get<unknown>("/api/admin/settings/credit-notes");
  return toNumber(asRecord(data).validityMonths);
}

export async function setCreditNoteValidity(validityMonths: number): Promise<number> {
  const { data } = await getClient().put<unknown>("/api/admin/settings/credit-notes", { validityMonths });
  return toNumber(asRecord(data).validityMonths);
}

/** Whether a code can be spent now, and what it can pay. */
export async function validateCreditNote(code: string): Promise<CreditNoteCheck> {
  const { data } = await getClient().get<unknown>(`${NOTES}/${encodeURIComponent(code)}/validate`);
  const { valid, creditNote, message } = asRecord(data);
  const reason = asText(message);

  return {
    valid: valid === true,
    ...(isRecord(creditNote) ? { creditNote: normalizeCreditNote(creditNote) } : {}),
    ...(reason ? { message: reason } : {}),
  };
}
