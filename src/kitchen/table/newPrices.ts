import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import type { SentQuantity } from "@/tables/rules/sentLines";

/** The dishes that cost more than the table showed before they were sent. */
function dearerDishes(sent: readonly SentQuantity[]): string[] {
  const texts = sent.flatMap(({ ordered, charged }) => {
    if (!ordered || !charged) return [];
    const told = ordered.originalPrice ?? ordered.price;
    if (charged.originalPrice <= told + 0.005) return [];
    const p = { p0: ordered.name, p1: formatMoney(charged.originalPrice), p2: formatMoney(told) };
    return [tr("{{p0}} {{p1}} au lieu de {{p2}}", p)];
  });

  return [...new Set(texts)];
}

/**
 * A server sells at its prices of the moment at which it hears of a dish: happy hour may have ended since the guests
 * ordered it. The message stays until somebody closes it, for they would find out from the bill.
 */
export function tellNewPrices(order: Order, sent: readonly SentQuantity[], table: string): void {
  const dishes = dearerDishes(sent);
  if (dishes.length === 0) return;

  toast(
    tr("{{p0}} : les prix ont changé avant l'envoi. {{p1}}. Préviens les clients.", {
      p0: table,
      p1: dishes.join(", "),
    }),
    "warning",
    { about: `prices-${order.id}` },
  );
}
