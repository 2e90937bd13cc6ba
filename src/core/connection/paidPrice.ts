import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { round2 } from "@/core/lib/money";
import { toastAll } from "@/core/notify/notifStore";
import { offlineOrderNumber } from "@/core/orders/offlineOrder";
import type { Order } from "@/core/orders/order";
import { countedLess } from "@/core/orders/service/countedLess";
import { checkServerTotal } from "@/core/payments/paymentRules";
import { formatMoney, tr } from "@/i18n";
import type { OfflineSaleEntry } from "./offlineQueues";

export const costOf = ({ totalAmount }: Order, { payload }: OfflineSaleEntry): number =>
  round2(totalAmount + (payload.tip ?? 0));

const isPaidPrice = (order: Order, entry: OfflineSaleEntry, total: number): boolean =>
  checkServerTotal({ localTotal: total, serverTotal: costOf(order, entry) }).ok;

/**
 * The customer has paid what the sale cost then. A plain server counts it at its prices of now: what it costs more
 * becomes a discount, and what it costs less a line of its own. Otherwise drawer and books would differ, and a payment
 * of several parts be refused. Whoever is at the till is told.
 */
export async function atPaidPrice(order: Order, entry: OfflineSaleEntry): Promise<Order> {
  const { total } = entry;
  if (total === undefined || isPaidPrice(order, entry, total)) return order;

  const by = round2(costOf(order, entry) - total);
  const now = (await countedLess(order, by, entry.payload)) ?? order;
  const isCounted = isPaidPrice(now, entry, total);
  const p = {
    p0: offlineOrderNumber(entry.id),
    p1: getDisplayOrderNumber(order),
    p2: formatMoney(total),
    p3: formatMoney(isCounted ? Math.abs(by) : costOf(now, entry)),
  };
  const item = `${p.p0} (#${p.p1}) ${p.p3}`;

  if (isCounted)
    toastAll(
      [item],
      (sales) => {
        if (sales.length > 1)
          return tr(
            "Les prix avaient changé quand ces ventes sont arrivées au serveur. Les clients avaient payé les anciens, et la différence y est comptée : {{p0}}.",
            { p0: sales.join(", ") },
          );

        return by > 0
          ? tr(
              "Vente {{p0}} (commande #{{p1}}) : les prix avaient changé quand elle est arrivée au serveur. Le client avait payé {{p2}} : {{p3}} sont comptés en remise.",
              p,
            )
          : tr(
              "Vente {{p0}} (commande #{{p1}}) : les prix avaient changé quand elle est arrivée au serveur. Le client avait payé {{p2}} : {{p3}} y sont comptés en plus.",
              p,
            );
      },
      "warning",
      // All is in the books: there is nothing to see to.
      { topic: "counted prices" },
    );
  else
    toastAll(
      [tr("{{p0}} au lieu de {{p1}}", { p0: item, p1: p.p2 })],
      (sales) =>
        sales.length === 1
          ? tr(
              "Vente {{p0}} (commande #{{p1}}) : les prix avaient changé quand elle est arrivée au serveur. Le client a payé {{p2}}, elle y coûte {{p3}} : la caisse aura cet écart à la clôture.",
              p,
            )
          : tr(
              "Les prix avaient changé quand ces ventes sont arrivées au serveur : la caisse aura cet écart à la clôture. {{p0}}.",
              { p0: sales.join(", ") },
            ),
      "warning",
      { about: "paid prices" },
    );

  return now;
}
