/*
 * Lists, issues and checks the credit notes of a restaurant, and keeps the setting for how long
 * they are valid. Issuing is left to creditOrder, which receives the desk of the call and the
 * order concerned. Expiry is worked out while reading: the list and the check both pass notes
 * through shown, which changes the answer and not the stored record.
 */
import { z } from "zod";
import { round2 } from "@/core/lib/money";
import type { RouteFamily } from "../../kernel/api";
import { paged } from "../../kernel/paging";
import { type CreditNoteRecord, kinds } from "../../model";
import {
  CREDIT_NOTE_SETTING,
  creditNoteProblem,
  creditNoteValidity,
  findCreditNote,
} from "../../orders/money/creditNotes";
import { creditOrder } from "../../orders/money/refund";
import { Desk } from "../../orders/rights/desk";

const newCreditNote = z.object({
  orderId: z.string().min(1),
  amount: z.number().positive().max(1_000_000),
  reason: z.string().trim().min(1).max(500),
  itemIds: z.array(z.string()).max(500).nullish(),
});

const validity = z.object({ validityMonths: z.number().int().min(0).max(120) });

/** Vouchers that the restaurant owes its customers. */
export const creditNoteRoutes: RouteFamily = (api, context) => {
  const { store } = context;
  const shared = kinds(store);

  /** A note whose time has run out says so, though nobody wrote it down at midnight. */
  const shown = (note: CreditNoteRecord, now: Date): CreditNoteRecord =>
    note.status === "ACTIVE" && note.expiresAt && note.expiresAt <= now.toISOString()
      ? { ...note, status: "EXPIRED" }
      : note;

  api.get(
    "/api/admin/credit-notes",
    { permission: ["process_payment", "issue_credit_note"] },
    ({ restaurantId, query, now }) => {
      // The expired status is set before the filter on status below. A note stored as ACTIVE whose
      // time is over is therefore found under EXPIRED and no longer under ACTIVE; with the filter
      // first it would be the other way round.
      const all = shared.creditNotes
        .list(restaurantId, { order: "newest" })
        .filter(({ orderId }) => !query.orderId || orderId === query.orderId)
        .map((note) => shown(note, now));
      // No status and the word ALL both mean every note. Paging comes after this, so pages are cut
      // from the notes that match.
      const wanted = query.status && query.status !== "ALL" ? all.filter(({ status }) => status === query.status) : all;
      const { rows, ...part } = paged(wanted, query, 30);
      return { data: rows, ...part };
    },
  );

  api.post("/api/admin/credit-notes", { permission: "issue_credit_note", body: newCreditNote }, (call) => {
    const { orderId, amount, reason, itemIds } = call.body;

    // The amount is rounded to two decimals before it is used, so 12.349 becomes 12.35. Absent or
    // null item ids become an empty list, and creditOrder has one form to deal with.
    return {
      creditNote: creditOrder(Desk.of(call, context, shared), orderId, {
        amount: round2(amount),
        reason,
        itemIds: itemIds ?? [],
      }),
    };
  });

  api.get(
    "/api/admin/credit-notes/:code/validate",
    { permission: ["process_payment", "issue_credit_note"] },
    ({ restaurantId, params, now }) => {
      const note = findCreditNote({ kinds: shared, restaurantId }, params.code);
      const problem = creditNoteProblem({ now }, note);

      // A note that cannot be used is described in the answer and not thrown as an error. The note
      // is included whenever it was found, even if it is not valid, so the till can show it beside
      // the message.
      return {
        valid: problem === null,
        ...(note ? { creditNote: shown(note, now) } : {}),
        ...(problem ? { message: problem } : {}),
      };
    },
  );

  api.get("/api/admin/settings/credit-notes", { permission: "anybody" }, ({ restaurantId }) => ({
    validityMonths: creditNoteValidity({ store, restaurantId }),
  }));

  api.put(
    "/api/admin/settings/credit-notes",
    { permission: "access_settings", body: validity },
    ({ restaurantId, body }) => store.saveSetting(restaurantId, CREDIT_NOTE_SETTING, body),
  );
};
