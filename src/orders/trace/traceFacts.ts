import { asList, asRecord, type JsonRecord } from "@/core/lib/json";
import type { TraceEntry } from "@/core/orders/service/orderTrace";
import { tr } from "@/i18n";
import { tableTitle } from "@/tables/tableName";
import { traceActionLabel, traceCategory, type TraceCategory } from "./traceTexts";

export interface TraceLine {
  name: string;
  quantity: number;
  options: string[];
}

/** What one entry of an order's trace says. */
export interface TraceFacts {
  title: string;
  note?: string | undefined;
  lines: TraceLine[];
  reason?: string | undefined;
  amount?: number | undefined;
  viaWaiterApp: boolean;
  family: "created" | TraceCategory;
}

export const TRACE_SOURCE_LABELS: Readonly<Record<string, string>> = {
  POS: "caisse",
  KIOSK: "borne",
  TABLE_QR: "app serveurs",
  WAITER_APP: "app serveurs",
  DELIVERY: "livraison",
};

const HANDOFF_TITLES: Readonly<Record<string, string>> = {
  CASHIER_CHANGED: "Table reprise par un autre caissier",
  TAKEN_FROM_WAITER: "Table reprise en caisse",
  WAITER_CHANGED: "Table reprise par un autre serveur",
  TAKEN_FROM_REGISTER: "Table reprise par un serveur",
};

const BY_WAITERS: readonly unknown[] = ["WAITER_CHANGED", "TAKEN_FROM_REGISTER"];

const cleanText = (value: unknown): string | undefined =>
  typeof value === "string" ? value.trim() || undefined : undefined;
const countable = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) && value !== 0 ? value : undefined;

const linesOf = (detail: JsonRecord): TraceLine[] =>
  asList(detail.lines)
    .map(asRecord)
    .map(({ name, quantity, options }) => ({
      name: name === undefined || name === null ? "?" : String(name),
      quantity: Number(quantity) || 1,
      options: asList(options).map(String),
    }));

function handoffOf({ action }: TraceEntry, detail: JsonRecord): string | undefined {
  if (action === "TABLE_HANDOFF") return cleanText(detail.type) ?? "";
  return Object.hasOwn(HANDOFF_TITLES, action) ? action : undefined;
}

function amountOf(
  action: string,
  { total, amount, refundAmount, discountAmount, delta }: JsonRecord,
): number | undefined {
  if (action === "ORDER_FINALIZED") return countable(total);
  if (action === "ORDER_CREATED") return countable(amount);
  return [refundAmount, discountAmount, delta, amount].map(countable).find((each) => each !== undefined);
}

function discountNote({ removed, discountType, discountValue, scope }: JsonRecord): string | undefined {
  if (removed) return tr("retirée");

  const value = countable(discountValue);
  const isLineOffered = discountType === "percent" && scope === "line" && value !== undefined && value >= 100;
  if (discountType === "free" || isLineOffered) return tr("offert");
  return discountType === "percent" && value !== undefined ? `-${value} %` : undefined;
}

const LABELLED: readonly string[] = [
  "TABLE_CANCELLED",
  "DEFERRED",
  "DISCOUNT",
  "ITEM_DISCOUNT",
  "KITCHEN_CHANGES",
  "ITEM_MODIFIED",
];

export function traceEntryNote(entry: TraceEntry, detail: JsonRecord): string | undefined {
  const { action } = entry;
  const label = entry.label || undefined;
  const from = cleanText(detail.fromName);
  const fromTo = (to: string | undefined) => (from && to ? `${from} → ${to}` : to);
  if (handoffOf(entry, detail) !== undefined) return fromTo(cleanText(detail.toName) ?? label);
  if (action === "ITEM_MOVED") return label && `→ ${label}`;
  if (action === "TABLE_MOVED" || action === "TABLES_MERGED") return fromTo(label);
  if (LABELLED.includes(action)) return label;

  const toTable = cleanText(detail.toTable);
  if (action === "ORDER_ITEM_MOVED") return toTable && `→ ${tableTitle(toTable)}`;
  return action === "DISCOUNT_APPLIED" ? discountNote(detail) : undefined;
}

function titleOf({ action, label }: TraceEntry, { scope }: JsonRecord): string {
  if (action === "STAFF_ACTION") return label || tr("Modification");
  if (action === "DISCOUNT_APPLIED")
    return scope === "line" ? tr("Remise sur un article") : tr("Remise sur la commande");
  return traceActionLabel(action);
}

export function traceEntryFacts(entry: TraceEntry): TraceFacts {
  const detail = asRecord(entry.detail);
  const { action } = entry;

  if (action === "ORDER_CREATED") {
    const source = TRACE_SOURCE_LABELS[cleanText(detail.source) ?? ""];

    return {
      title: source ? tr("Commande créée ({{p0}})", { p0: tr(source) }) : tr("Commande créée"),
      lines: linesOf(detail),
      amount: amountOf(action, detail),
      viaWaiterApp: false,
      family: "created",
    };
  }

  const note = traceEntryNote(entry, detail);
  const handoff = handoffOf(entry, detail);
  if (handoff !== undefined)
    return {
      title: tr(HANDOFF_TITLES[handoff] ?? "Table reprise"),
      note,
      lines: [],
      viaWaiterApp: BY_WAITERS.includes(handoff),
      family: "table",
    };

  return {
    title: titleOf(entry, detail),
    note,
    lines: linesOf(detail),
    reason: cleanText(detail.reason) ?? cleanText(detail.cancelReason),
    amount: amountOf(action, detail),
    viaWaiterApp: detail.source === "WAITER_APP" || detail.source === "TABLE_QR",
    family: traceCategory(entry),
  };
}
