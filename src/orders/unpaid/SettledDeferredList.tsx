import { CircleCheck } from "lucide-react";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import type { SettledDeferredOrder } from "@/core/cash/cashRecords";
import { formatDay, formatMoney, tr } from "@/i18n";
import { EmptyState } from "@/ui/kit";
import { SalesTable } from "@/ui/tables/SalesTable";

/** Orders that were to be paid later, and have been. */
export function SettledDeferredList({ orders }: { orders: readonly SettledDeferredOrder[] }) {
  if (orders.length === 0) {
    return (
      <EmptyState
        icon={<CircleCheck size={36} />}
        title={tr("Aucune commande réglée pour l'instant.")}
        description={tr("Les commandes « payer plus tard » encaissées apparaissent ici.")}
      />
    );
  }

  return (
    <SalesTable heads={[tr("Commande"), tr("Client"), tr("Réglé le"), tr("Montant")]}>
      {orders.map(({ id, orderNumber, displayOrderNumber, customerName, customerPhone, settledAt, total }) => (
        <tr key={id} className="tabular-nums">
          <td>#{getDisplayOrderNumber({ orderNumber, displayOrderNumber })}</td>
          <td>{customerName || customerPhone || "—"}</td>
          <td>{formatDay(settledAt)}</td>
          <td className="font-semibold">{formatMoney(total)}</td>
        </tr>
      ))}
    </SalesTable>
  );
}
