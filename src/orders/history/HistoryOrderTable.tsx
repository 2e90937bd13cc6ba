import {
  Banknote,
  CreditCard,
  type LucideIcon,
  ReceiptText,
  Split,
  TicketCheck,
  TicketPercent,
  Wallet,
} from "lucide-react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { asText } from "@/core/lib/json";
import type { Order } from "@/core/orders/order";
import { isDeferredUnpaid } from "@/core/orders/orderCapabilities";
import { balanceOf } from "@/core/orders/owedFor";
import { currentTime } from "@/core/time/clock";
import { formatAmount, formatDayAndTime, formatTime, tr } from "@/i18n";
import { orderSourceBadge } from "@/printing/model/orderBadges";
import { cn, ds, EmptyState } from "@/ui/kit";
import { table, tableFrame } from "@/ui/tables/tableStyles";
import { dishCount } from "../detail/orderMoney";
import { OrderStatusBadge } from "../detail/OrderStatusBadge";

// Beside an open order the list is narrow: what the order shows anyway makes room for the rest.
const medium = "hidden @lg:table-cell";
const wide = "hidden @3xl:table-cell";

/** The longest status must leave the amounts their place, beside an open order and on a phone. */
const NARROW =
  "@max-xl:[&_td]:px-2 @max-xl:[&_th]:px-2 @max-md:text-[13px] @max-md:[&_td]:not-first:not-last:px-1 @max-md:[&_th]:not-first:not-last:px-1 @max-md:[&_td>span]:px-1.5";

const PAYMENTS: Readonly<Record<string, { icon: LucideIcon; label: () => string }>> = {
  CASH: { icon: Banknote, label: () => tr("Espèces") },
  CARD: { icon: CreditCard, label: () => tr("Carte") },
  COUNTER: { icon: Wallet, label: () => tr("Terminal") },
  MEAL_VOUCHER: { icon: TicketCheck, label: () => tr("Ticket resto") },
  CREDIT_NOTE: { icon: TicketPercent, label: () => tr("Avoir") },
  MIXED: { icon: Split, label: () => tr("Mixte") },
};

function PaymentCell({ method }: { method: string | null }) {
  const payment = PAYMENTS[method ?? ""];
  if (!payment) return "—";
  const Icon = payment.icon;

  return (
    <span className="inline-flex items-center gap-1.5 whitespace-nowrap">
      <Icon aria-hidden size={16} className="shrink-0 text-muted" />
      {payment.label()}
    </span>
  );
}

/** Beside a time stands its date: after midnight the evening's orders are of yesterday. */
const isOfThisDate = (moment: string): boolean => new Date(moment).toDateString() === currentTime().toDateString();

const timeText = (createdAt: string): string =>
  isOfThisDate(createdAt) ? `${tr("Aujourd'hui")} ${formatTime(createdAt)}` : formatDayAndTime(createdAt);
const originText = ({ source, kioskName, externalDeliveryOrder }: Order): string =>
  tr(orderSourceBadge(source, kioskName, asText(externalDeliveryOrder?.source)).shortLabel);

interface HistoryOrderTableProps {
  orders: readonly Order[];
  /** The server may have others. */
  isLastSeen: boolean;
  selectedId: string | undefined;
  onSelect: (order: Order) => void;
}

export function HistoryOrderTable({ orders, isLastSeen, selectedId, onSelect }: HistoryOrderTableProps) {
  if (orders.length === 0) {
    return (
      <EmptyState
        icon={<ReceiptText size={36} />}
        title={isLastSeen ? tr("Aucune parmi les dernières commandes vues ici") : tr("Aucune commande trouvée")}
        description={
          isLastSeen
            ? tr("D'autres existent peut-être : cherche de nouveau quand le serveur répond.")
            : tr("Change le filtre ou la recherche pour élargir les résultats.")
        }
      />
    );
  }

  return (
    <div className={cn(tableFrame, "@container")}>
      <table className={cn(table, NARROW)}>
        <thead>
          <tr>
            <th>{tr("N°")}</th>
            <th>{tr("Heure")}</th>
            <th className={wide}>{tr("Articles")}</th>
            <th className={medium}>{tr("Paiement")}</th>
            <th className={wide}>{tr("Origine")}</th>
            <th>{tr("Statut")}</th>
            <th className="text-end!">{tr("Total")}</th>
          </tr>
        </thead>
        <tbody>
          {orders.map((order) => (
            <tr
              key={order.id}
              onClick={() => onSelect(order)}
              className={cn("cursor-pointer can-hover:bg-surface-2", order.id === selectedId && "bg-action/10")}
            >
              <td className="whitespace-nowrap">
                <button
                  type="button"
                  aria-pressed={order.id === selectedId}
                  className="focus-halo -my-2.5 h-11 min-w-11 rounded-sm text-start font-semibold tabular-nums"
                >
                  #{getDisplayOrderNumber(order)}
                </button>
              </td>
              <td className="tabular-nums @md:whitespace-nowrap">{timeText(order.createdAt)}</td>
              <td className={cn(wide, "whitespace-nowrap tabular-nums")}>
                {tr("{{n}} art.", { n: dishCount(order) })}
              </td>
              <td className={medium}>
                <PaymentCell method={order.paymentMethod} />
              </td>
              <td className={cn(wide, "whitespace-nowrap")}>{originText(order)}</td>
              <td>
                {isDeferredUnpaid(order) || balanceOf(order) > 0 ? (
                  <span title={order.deferReason || undefined} className={cn(ds.badge.base, ds.badge.warning)}>
                    {tr("À régler")}
                  </span>
                ) : (
                  <OrderStatusBadge {...order} />
                )}
              </td>
              <td className="whitespace-nowrap text-end font-semibold tabular-nums">
                {formatAmount(order.totalAmount)}
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
