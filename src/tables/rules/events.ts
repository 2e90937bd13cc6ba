import { compareTexts } from "@/core/lib/compareTexts";
import { formatTime, tr } from "@/i18n";
import type { TableEvent, TableSession } from "@/tables/store/tableData";

/** After these, the table is served by whom the event names. */
export const TAKEOVER_EVENT_TYPES: readonly string[] = [
  "CASHIER_CHANGED",
  "WAITER_CHANGED",
  "TAKEN_FROM_REGISTER",
  "TAKEN_FROM_WAITER",
  "TABLE_TAKEN_OVER",
];

export const currentHolderName = ({
  handoffs = [],
  servedBy,
}: Pick<TableSession, "handoffs" | "servedBy">): string | null =>
  handoffs.findLast(({ type }) => TAKEOVER_EVENT_TYPES.includes(type))?.toName ?? servedBy?.name ?? null;

/** The events of both lists in the order of their times, each once. */
export function mergeHandoffs(first: readonly TableEvent[], second: readonly TableEvent[]): TableEvent[] {
  const known = new Set(first.map(({ id }) => id));
  return [...first, ...second.filter(({ id }) => !known.has(id))].sort((a, b) => compareTexts(a.at, b.at));
}

function takeoverText({ type, toName: p0 }: TableEvent): string {
  if (type === "TAKEN_FROM_REGISTER") return tr("reprise de la caisse par {{p0}}", { p0 });
  if (type === "TAKEN_FROM_WAITER") return tr("reprise en caisse par {{p0}}", { p0 });
  return tr("reprise par {{p0}}", { p0 });
}

/** One line for the list of what happened to a table. */
export function describeTableEvent(event: TableEvent): string {
  const { toName, fromName, byName } = event;
  const reason = event.reason ? ` (${tr(event.reason)})` : "";
  const quantity = (event.quantity ?? 0) > 1 ? ` ×${event.quantity}` : "";
  const by = byName ? tr(" — par {{p0}}", { p0: byName }) : "";
  const fromTo = { p0: fromName ?? "?", p1: toName };
  const texts: Readonly<Record<string, () => string>> = {
    DEFERRED: () => tr("mise en impayé ({{p0}})", { p0: toName }) + reason + by,
    ITEM_CANCELLED: () => tr("article annulé : {{p0}}", { p0: toName }) + quantity + reason + by,
    TABLE_MOVED: () => tr("table changée : {{p0}} → {{p1}}", fromTo) + by,
    TABLES_MERGED: () => tr("tables fusionnées : {{p0}} → {{p1}}", fromTo) + by,
    ITEM_DISCOUNT: () => tr("remise {{p0}}", { p0: toName }) + reason + by,
    ITEM_MODIFIED: () => tr("{{p0}} modifié", { p0: toName }) + by,
    KITCHEN_CHANGES: () => tr("modifications envoyées : {{p0}}", { p0: toName }) + reason + by,
    TABLE_CANCELLED: () => tr("table annulée") + reason + by,
    DISCOUNT: () => tr("remise {{p0}}", { p0: toName }) + reason + by,
    ITEM_MOVED: () => tr("article déplacé → {{p0}}", { p0: toName }) + quantity + by,
  };
  const before = fromName ? tr(" (avant : {{p0}})", { p0: fromName }) : "";
  const text = texts[event.type]?.() ?? takeoverText(event) + before + (byName === toName ? "" : by);
  return `${formatTime(event.at)} · ${text}`;
}
