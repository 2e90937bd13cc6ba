import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { readFailure } from "@/core/http/failures";
import { round2 } from "@/core/lib/money";
import { untoldSum } from "@/tables/rules/billMoney";
import { isExternalLine, unpaidQuantity } from "@/tables/rules/lines";
import type { Sessions } from "@/tables/rules/sessions";
import type { TableBill } from "@/tables/store/billData";
import { externalActions } from "@/tables/store/externalActions";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import {
  fetchActiveTableBills,
  registerTableBillPayments,
  saveTableBillDraft,
  type TableBillDraftLine,
} from "./tableBills";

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

/** Bills that are over need to know nothing more. */
const over = new Set<string>();

/**
 * Takes over what other tills have taken on the bill of a table. Our back end tells each till the others' tables, with
 * all that was taken there: then the bill says nothing new.
 */
export const joinMoneyOfBill = (tableId: string, bill: TableBill): boolean =>
  !knowsAdditions() && externalActions.joinMoneyOfBill(tableId, bill);

export async function pushBillDeposits(): Promise<void> {
  const sessions = () => Object.entries(tableStore.getState().sessions);

  const isUntold = (session: TableSession) => {
    const untold = untoldSum(session);
    return untold !== null && !over.has(untold.billId);
  };

  if (!sessions().some(([, session]) => isUntold(session))) return;

  try {
    // The bill has one sum for all tills: what another one has told it since would be forgotten.
    const bills = knowsAdditions() ? [] : await fetchActiveTableBills();
    for (const [tableId, { externalBillIds = [] }] of sessions())
      for (const bill of bills) if (bill.id === externalBillIds[0]) joinMoneyOfBill(tableId, bill);
  } catch (error) {
    reportError("tableStatusSync:deposits", error);
    return;
  }

  for (const [tableId, session] of sessions()) {
    // The server counts by itself what its paid orders took.
    const untold = untoldSum(session);
    if (!untold || over.has(untold.billId)) continue;

    externalActions.noteMoneyBeingTold(tableId, untold.billId, untold.taken);

    try {
      await registerTableBillPayments(untold.billId, untold.taken);
      externalActions.noteToldMoney(tableId, untold.billId, untold.taken);
    } catch (error) {
      if (readFailure(error).status === 404) over.add(untold.billId);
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
