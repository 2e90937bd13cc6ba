import { compareTexts } from "@/core/lib/compareTexts";
import { tr } from "@/i18n";
import type { CancelledItem, TableEvent } from "@/tables/store/tableData";

export type HistoryKind = "cancel" | "discount" | "change" | "move" | "takeover" | "unpaid";

/** One line of what happened at a table. */
export interface HistoryEntry {
  id: string;
  at: string;
  kind: HistoryKind;
  title: string;
  detail: string | null;
  by: string | null;
  /** What was cancelled is struck through. */
  struck: boolean;
}

export type HistoryFilter = "all" | "cancel" | "discount" | "change" | "takeover";

/** The labels go through `tr` when they are shown. */
export const HISTORY_FILTERS: ReadonlyArray<{
  id: HistoryFilter;
  label: string;
  kinds: readonly HistoryKind[] | null;
}> = [
  { id: "all", label: "Tout", kinds: null },
  { id: "cancel", label: "Annulations", kinds: ["cancel"] },
  { id: "discount", label: "Remises", kinds: ["discount"] },
  { id: "change", label: "Modifications", kinds: ["change", "move"] },
  { id: "takeover", label: "Reprises", kinds: ["takeover"] },
];

const UNKNOWN_TABLE = "?";

function describe({ type, fromName, toName, quantity = 1 }: TableEvent): Pick<HistoryEntry, "kind" | "title"> {
  const times = quantity > 1 ? ` ×${quantity}` : "";
  const route = { p0: fromName || UNKNOWN_TABLE, p1: toName };

  switch (type) {
    case "ITEM_CANCELLED":
      return { kind: "cancel", title: tr("Article annulé : {{p0}}", { p0: toName }) + times };
    case "TABLE_CANCELLED":
      return { kind: "cancel", title: tr("Table annulée") };
    case "ITEM_DISCOUNT":
    case "DISCOUNT":
      return { kind: "discount", title: tr("Remise {{p0}}", { p0: toName }) };
    case "ITEM_MODIFIED":
      return { kind: "change", title: tr("{{p0}} modifié", { p0: toName }) };
    case "KITCHEN_CHANGES":
      return { kind: "change", title: tr("Modifications envoyées : {{p0}}", { p0: toName }) };
    case "ITEM_MOVED":
      return { kind: "move", title: tr("Article déplacé → {{p0}}", { p0: toName }) + times };
    case "TABLE_MOVED":
      return { kind: "move", title: tr("Table changée : {{p0}} → {{p1}}", route) };
    case "TABLES_MERGED":
      return { kind: "move", title: tr("Tables fusionnées : {{p0}} → {{p1}}", route) };
    case "DEFERRED":
      return { kind: "unpaid", title: tr("Mise en impayé ({{p0}})", { p0: toName }) };
    case "TAKEN_FROM_REGISTER":
      return { kind: "takeover", title: tr("Reprise de la caisse par {{p0}}", { p0: toName }) };
    case "TAKEN_FROM_WAITER":
      return { kind: "takeover", title: tr("Reprise en caisse par {{p0}}", { p0: toName }) };
    default:
      return { kind: "takeover", title: tr("Reprise par {{p0}}", { p0: toName }) };
  }
}

export function historyEntryFromEvent(event: TableEvent): HistoryEntry {
  const { kind, title } = describe(event);
  const before = event.fromName ? tr("avant : {{p0}}", { p0: event.fromName }) : null;

  return {
    id: `h-${event.id}`,
    at: event.at,
    kind,
    title,
    detail: kind === "takeover" ? before : tr(event.reason ?? "") || null,
    by: event.byName || null,
    struck: false,
  };
}

export const historyEntryFromCancelledItem = ({
  id,
  at,
  name,
  quantity,
  price,
  reason,
  by,
}: CancelledItem): HistoryEntry => ({
  id: `c-${id}`,
  at,
  kind: "cancel",
  title: `${quantity}× ${name} · ${(price * quantity).toFixed(2)}`,
  detail: tr(reason) || null,
  by,
  struck: true,
});

/**
 * What happened at a table, newest first. Cancelled items say more than the events of their cancellation, and replace
 * them.
 */
export function buildTableHistory(
  events: readonly TableEvent[] = [],
  cancelled: readonly CancelledItem[] = [],
): HistoryEntry[] {
  const told = cancelled.length > 0 ? events.filter(({ type }) => type !== "ITEM_CANCELLED") : events;

  return [...told.map(historyEntryFromEvent), ...cancelled.map(historyEntryFromCancelledItem)].sort((a, b) =>
    compareTexts(b.at, a.at),
  );
}

export const filterHistory = (entries: readonly HistoryEntry[], filter: HistoryFilter): readonly HistoryEntry[] => {
  const kinds = HISTORY_FILTERS.find(({ id }) => id === filter)?.kinds;
  return kinds ? entries.filter(({ kind }) => kinds.includes(kind)) : entries;
};
