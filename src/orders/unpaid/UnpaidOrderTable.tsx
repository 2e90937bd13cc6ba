import { BellRing, Clock } from "lucide-react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import type { Order } from "@/core/orders/order";
import { leftToPay, owedFor, paidAtTable } from "@/core/orders/owedFor";
import { formatMoney, orUnknown, tr } from "@/i18n";
import { takerOf, useTaker } from "@/orders/money/takerOf";
import { tableLabel } from "@/tables/tableName";
import { cn, ds, EmptyState } from "@/ui/kit";
import { table, tableFrame } from "@/ui/tables/tableStyles";
import { formatDaysAgo } from "./unpaidFigures";

// Beside an open order the list is narrow: what the order shows anyway makes room for what is due.
const small = "hidden @md:table-cell";
const medium = "hidden @xl:table-cell";
const wide = "hidden @3xl:table-cell";

/** A name alone cannot be written to. */
const hasContact = ({ customerId, customerPhone, customerEmail }: Order): boolean =>
  Boolean(customerId || customerPhone || customerEmail);

export const canBeReminded = (order: Order): boolean => hasContact(order) && takerOf(order).isFree;

interface UnpaidOrderTableProps {
  orders: readonly Order[];
  /** The server may have others. */
  isLastSeen: boolean;
  selectedId: string | undefined;
  onSelect: (orderId: string) => void;
  isReminding: boolean;
  onRemind: (orderId: string) => void;
}

/** Whoever still sits at the table, or is paying at this moment, has not forgotten to pay. */
function Reminder({
  order,
  isReminding,
  onRemind,
}: { order: Order } & Pick<UnpaidOrderTableProps, "isReminding" | "onRemind">) {
  const { payAt, isUnderWay, isFree } = useTaker(order);

  if (!isFree || !hasContact(order))
    return (
      <span className="whitespace-nowrap text-sm text-muted">
        {payAt ? tableLabel(payAt.tableName) : isUnderWay ? tr("Paiement en cours") : tr("Sans contact")}
      </span>
    );

  return (
    <button
      type="button"
      aria-label={tr("Relancer {{p0}}", { p0: order.customerName || tr("le client") })}
      title={tr("Relance")}
      disabled={isReminding}
      onClick={(event) => {
        event.stopPropagation();
        onRemind(order.id);
      }}
      className={cn(ds.iconButton, "-my-2")}
    >
      <BellRing aria-hidden size={18} />
    </button>
  );
}

export function UnpaidOrderTable({
  orders,
  isLastSeen,
  selectedId,
  onSelect,
  isReminding,
  onRemind,
}: UnpaidOrderTableProps) {
  if (orders.length === 0) {
    return (
      <EmptyState
        icon={<Clock size={36} />}
        title={isLastSeen ? tr("Aucune parmi les dernières commandes vues ici") : tr("Aucune commande à encaisser.")}
        description={isLastSeen ? undefined : tr("« Payer plus tard » depuis l’encaissement les range ici.")}
      />
    );
  }

  return (
    <div className={cn(tableFrame, "@container")}>
      <table className={table}>
        <thead>
          <tr>
            <th>{tr("Commande")}</th>
            <th>{tr("Client")}</th>
            <th className={small}>{tr("Depuis")}</th>
            <th className={wide}>{tr("Raison")}</th>
            <th className={medium}>{tr("Total")}</th>
            <th className={medium}>{tr("Déjà payé")}</th>
            <th>{tr("Reste dû")}</th>
            <th>
              <span className="sr-only">{tr("Relance")}</span>
            </th>
          </tr>
        </thead>
        <tbody>
          {orders.map((order) => {
            const paid = owedFor(order).deposit + paidAtTable(order);
            const left = leftToPay(order);
            const paidText = paid > 0 ? formatMoney(paid) : "—";

            return (
              <tr
                key={order.id}
                onClick={() => onSelect(order.id)}
                className={cn("cursor-pointer can-hover:bg-surface-2", order.id === selectedId && "bg-action/10")}
              >
                <td className="whitespace-nowrap">
                  <button
                    type="button"
                    aria-pressed={order.id === selectedId}
                    className="focus-halo -my-2 h-11 rounded-sm font-semibold tabular-nums"
                  >
                    #{getDisplayOrderNumber(order)}
                  </button>
                </td>
                <td className="max-w-28 break-words @md:max-w-40 @md:truncate">
                  {order.customerName || order.customerPhone || "—"}
                </td>
                <td className={cn(small, "whitespace-nowrap")}>{formatDaysAgo(order.createdAt)}</td>
                <td className={cn(wide, "max-w-40 truncate")} title={order.deferReason || undefined}>
                  {order.deferReason || "—"}
                </td>
                <td className={cn(medium, "whitespace-nowrap tabular-nums")}>
                  {formatMoney(order.totalAmount + (order.tip ?? 0))}
                </td>
                <td className={cn(medium, "whitespace-nowrap tabular-nums")}>{left === undefined ? "?" : paidText}</td>
                <td className="whitespace-nowrap font-bold tabular-nums text-error">{orUnknown(left, formatMoney)}</td>
                <td className="text-end">
                  <Reminder order={order} isReminding={isReminding} onRemind={onRemind} />
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </div>
  );
}
