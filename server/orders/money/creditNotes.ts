import { randomInt, randomUUID } from "node:crypto";
import { isLess, round2 } from "@/core/lib/money";
import { ApiError } from "../../kernel/errors";
import type { CreditNoteRecord, OrderRecord } from "../../model";
import type { Desk } from "../rights/desk";

export const CREDIT_NOTE_SETTING = "credit-notes";
const DEFAULT_VALIDITY_MONTHS = 12;

export const creditNoteValidity = (desk: Pick<Desk, "store" | "restaurantId">): number =>
  desk.store.setting(desk.restaurantId, CREDIT_NOTE_SETTING, { validityMonths: DEFAULT_VALIDITY_MONTHS })
    .validityMonths;

// Without the letters and digits that people take for one another when they read a receipt aloud.
const ALPHABET = "23456789ABCDEFGHJKMNPQRSTUVWXYZ";
const CODE_LENGTH = 6;

/** A code is all that a customer needs to pay with: no two credit notes may share one. */
function newCode(desk: Desk): string {
  for (;;) {
    const code = `AV-${Array.from({ length: CODE_LENGTH }, () => ALPHABET[randomInt(ALPHABET.length)]).join("")}`;
    if (!findCreditNote(desk, code)) return code;
  }
}

function endOfValidity(desk: Desk): string | null {
  const months = creditNoteValidity(desk);
  if (!(months > 0)) return null;

  const end = new Date(desk.now);
  end.setUTCMonth(end.getUTCMonth() + months);
  return end.toISOString();
}

function holderOf({ customerId, customerName }: OrderRecord): CreditNoteRecord["customer"] {
  if (!customerName) return null;
  return { ...(customerId ? { id: customerId } : {}), name: customerName };
}

/** People type the code in small letters and with spaces around it. */
export const findCreditNote = (
  desk: Pick<Desk, "kinds" | "restaurantId">,
  code: string | undefined,
): CreditNoteRecord | undefined =>
  code ? desk.kinds.creditNotes.findByRef(code.trim().toUpperCase(), desk.restaurantId)?.record : undefined;

export function issueCreditNote(
  desk: Desk,
  order: OrderRecord,
  { amount, reason, itemIds }: { amount: number; reason: string; itemIds?: string[] },
): CreditNoteRecord {
  const note = desk.kinds.creditNotes.put(desk.restaurantId, {
    id: randomUUID(),
    code: newCode(desk),
    amount: round2(amount),
    remainingAmount: round2(amount),
    status: "ACTIVE",
    expiresAt: endOfValidity(desk),
    usedAt: null,
    usedOnOrderNumber: null,
    orderId: order.id,
    orderNumber: order.displayOrderNumber,
    reason,
    customer: holderOf(order),
    itemIds: itemIds?.length ? itemIds : null,
    createdAt: desk.now.toISOString(),
  });

  desk.trace("CREDIT_NOTE_ISSUED", order, { label: note.code, detail: { amount: note.amount, reason } });
  return note;
}

/** Why a credit note cannot be spent now, or nothing. */
export function creditNoteProblem(desk: Pick<Desk, "now">, note: CreditNoteRecord | undefined): string | null {
  if (!note) return "Avoir introuvable";
  if (note.expiresAt && note.expiresAt <= desk.now.toISOString()) return "Cet avoir est expiré";
  return note.status !== "ACTIVE" || note.remainingAmount <= 0 ? "Cet avoir a déjà été utilisé" : null;
}

export function spendCreditNote(desk: Desk, code: string | undefined, amount: number, order: OrderRecord): void {
  const note = findCreditNote(desk, code);
  const problem = creditNoteProblem(desk, note);
  if (!note || problem) throw new ApiError(400, "CREDIT_NOTE_INVALID", problem ?? "Avoir introuvable");
  if (isLess(note.remainingAmount, amount))
    throw new ApiError(400, "CREDIT_NOTE_TOO_SMALL", "Le montant de cet avoir ne suffit pas.");

  const remainingAmount = round2(Math.max(0, note.remainingAmount - amount));
  desk.kinds.creditNotes.put(desk.restaurantId, {
    ...note,
    remainingAmount,
    status: remainingAmount > 0 ? "ACTIVE" : "USED",
    usedAt: desk.now.toISOString(),
    usedOnOrderNumber: order.displayOrderNumber,
  });
}

/**
 * A refund of what a credit note paid goes back onto the credit note. One that ran out meanwhile can be spent again.
 */
export function restoreCreditNote(desk: Desk, code: string | undefined, amount: number): void {
  const note = findCreditNote(desk, code);
  if (!note) return;

  const remainingAmount = round2(Math.min(note.amount, note.remainingAmount + amount));
  const hasRunOut = note.expiresAt !== null && note.expiresAt <= desk.now.toISOString();
  desk.kinds.creditNotes.put(desk.restaurantId, {
    ...note,
    remainingAmount,
    status: "ACTIVE",
    ...(hasRunOut ? { expiresAt: endOfValidity(desk) } : {}),
  });
}
