import {
  Banknote,
  ChevronDown,
  CirclePlus,
  CircleX,
  type LucideIcon,
  Pencil,
  Percent,
  Receipt,
  UserRound,
  Utensils,
} from "lucide-react";
import { Fragment, useEffect, useState } from "react";
import type { Order } from "@/core/orders/order";
import { fetchOrderTrace, type TraceEntry } from "@/core/orders/service/orderTrace";
import { dateLocale, formatAmount, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { noteTracedBalance } from "./tracedBalance";
import { traceEntryFacts, type TraceFacts } from "./traceFacts";

const LOOKS: Readonly<Record<TraceFacts["family"], readonly [icon: LucideIcon, className: string]>> = {
  created: [CirclePlus, "bg-action/10 text-action-text"],
  sale: [Receipt, "bg-success/10 text-success"],
  discount: [Percent, "bg-warning-solid/15 text-warning"],
  cancel: [CircleX, "bg-error/10 text-error"],
  cash: [Banknote, "bg-info/10 text-info"],
  table: [Utensils, "bg-info/10 text-info"],
  change: [Pencil, "bg-surface-2 text-main"],
  account: [UserRound, "bg-surface-2 text-muted"],
};

const dayOf = (moment: string) =>
  new Date(moment).toLocaleDateString(dateLocale(), { weekday: "short", day: "2-digit", month: "2-digit" });
const timeOf = (moment: string) =>
  new Date(moment).toLocaleTimeString(dateLocale(), { hour: "2-digit", minute: "2-digit", second: "2-digit" });

function Entry({ entry }: { entry: TraceEntry }) {
  const { title, note, lines, reason, amount, viaWaiterApp, family } = traceEntryFacts(entry);
  const [Icon, look] = LOOKS[family];

  return (
    <li className="flex gap-3 py-2">
      <span aria-hidden className={cn("flex size-8 shrink-0 items-center justify-center rounded-full", look)}>
        <Icon size={16} />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex items-baseline justify-between gap-3 font-medium">
          <span className="min-w-0 wrap-break-word">{note ? `${title} · ${note}` : title}</span>
          {amount !== undefined && <span className="shrink-0 tabular-nums">{formatAmount(amount)}</span>}
        </p>
        {lines.map(({ name, quantity, options }, index) => (
          <p key={index} className="text-muted">
            {quantity}× {name}
            {options.length > 0 && ` (${options.join(", ")})`}
          </p>
        ))}
        {reason && <p className="italic">{tr(reason)}</p>}
        <p className="flex flex-wrap items-center gap-x-2 text-xs text-muted tabular-nums">
          {entry.by || tr("Système")} · {timeOf(entry.at)}
          {viaWaiterApp && (
            <span className={cn(ds.badge.base, ds.badge.neutral, "px-1.5 py-0")}>{tr("app serveurs")}</span>
          )}
        </p>
      </div>
    </li>
  );
}

/** Everything that happened to an order, by whom and when. It is read again when the order has changed. */
export function OrderTracePanel({ order }: { order: Order }) {
  const { id, updatedAt } = order;
  const {
    value: entries,
    error,
    isLoading,
  } = useLoaded(`${id} ${updatedAt}`, () => fetchOrderTrace(id), { keepsLast: true });

  useEffect(() => {
    if (entries && !isLoading) noteTracedBalance(order, entries);
  }, [order, entries, isLoading]);
  const [isOpen, setOpen] = useState(true);

  return (
    <section aria-label={tr("Traçabilité")} className="text-sm">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="focus-halo flex h-11 w-full items-center gap-2 rounded-sm text-start font-semibold"
      >
        {tr("Traçabilité")}
        {entries && (
          <span className={cn(ds.badge.base, ds.badge.neutral, "px-2 py-0.5 tabular-nums")}>{entries.length}</span>
        )}
        <ChevronDown
          aria-hidden
          size={18}
          className={cn("ms-auto text-muted transition-transform", isOpen && "rotate-180")}
        />
      </button>
      {isOpen && Boolean(error) && <p className="py-2 text-muted">{tr("Traçabilité indisponible")}</p>}
      {isOpen && !entries && !error && <PlaceholderRows count={3} />}
      {isOpen && !error && (
        <ol>
          {entries?.map((entry, index) => {
            const day = dayOf(entry.at);
            const before = entries[index - 1];

            return (
              <Fragment key={entry.id}>
                {(!before || dayOf(before.at) !== day) && <li className={cn(ds.text.eyebrow, "pt-2")}>{day}</li>}
                <Entry entry={entry} />
              </Fragment>
            );
          })}
        </ol>
      )}
    </section>
  );
}
