import { reportError } from "@/core/errors/reportError";
import { readFailure } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { isExternalLine, unpaidQuantity } from "@/tables/rules/lines";
import { unbookedMoney, type Sessions } from "@/tables/rules/sessions";
import type { TableLine } from "@/tables/store/tableData";
import { registerTableBillPayments, saveTableBillDraft, type TableBillDraftLine } from "./tableBills";

/** What the till tells a bill of the waiters' app: what is keyed in and not sent, and what was taken already. */

const DRAFT_MAX_LINES = 100;
const NAME_LENGTH = 120;
const NOTE_LENGTH = 200;
const MOST_OPTIONS = 30;
const MOST_UNITS = 999;

export const tableBillDraftLines = (lines: readonly TableLine[]): TableBillDraftLine[] =>
  lines
    .filter((line) => !line.sent && !isExternalLine(line) && unpaidQuantity(line) > 0)
    .slice(0, DRAFT_MAX_LINES)
    .map((line) => ({
      name: line.name.slice(0, NAME_LENGTH),
      quantity: Math.min(MOST_UNITS, unpaidQuantity(line)),
      unitPrice: Math.max(0, round2(line.price)),
      note: line.note?.trim().slice(0, NOTE_LENGTH) || null,
      options: (line.selectedOptions ?? [])
        .filter(({ name, removed }) => name && !removed)
        .slice(0, MOST_OPTIONS)
        .map(({ name }) => name.slice(0, NAME_LENGTH)),
    }));

/** What each bill was last told, so that it is told only what is new. */
const deposits = new Map<string, number>();
const drafts = new Map<string, string>();
let draftTargets: ReadonlyMap<string, string> = new Map();

/** The server may have forgotten the drafts of before: they are sent again. */
export function forgetDrafts(): void {
  drafts.clear();
  draftTargets = new Map();
}

/** Which bill shows the draft of which table. */
export function setDraftTargets(billIdByTable: ReadonlyMap<string, string>): void {
  draftTargets = billIdByTable;
}

export async function pushBillDeposits(sessions: Sessions): Promise<void> {
  for (const session of Object.values(sessions)) {
    const billId = session.externalBillIds?.[0];
    // The server counts by itself what its paid orders took.
    const amount = unbookedMoney(session);
    if (!billId || amount === (deposits.get(billId) ?? 0)) continue;

    try {
      await registerTableBillPayments(billId, amount);
      deposits.set(billId, amount);
    } catch (error) {
      // A bill that is over needs to know nothing more.
      if (readFailure(error).status === 404) deposits.set(billId, amount);
      else reportError("tableStatusSync:deposits", error);
    }
  }
}

export async function pushBillDrafts(sessions: Sessions): Promise<void> {
  for (const [tableId, billId] of draftTargets) {
    const lines = tableBillDraftLines(sessions[tableId]?.items ?? []);
    const text = JSON.stringify(lines);
    if (text === (drafts.get(billId) ?? "[]")) continue;

    try {
      await saveTableBillDraft(billId, lines);
      drafts.set(billId, text);
    } catch (error) {
      reportError("tableStatusSync:draft", error);
    }
  }
}
