import type { Order } from "@/core/orders/order";
import { authStore } from "@/core/session/authStore";
import { formatLoyaltyCount } from "@/customers/format";
import { dateLocale, tr } from "@/i18n";
import { mayHavePaidApart } from "@/tables/tableOfOrder";

export const articleCountText = (count: number): string =>
  tr("{{p0}} article{{p1}}", { p0: count, p1: count > 1 ? "s" : "" });
export const orderDateText = (moment: string): string =>
  new Date(moment).toLocaleDateString(dateLocale(), { day: "2-digit", month: "2-digit", year: "numeric" });
export const orderTotalLabel = (isPartial: boolean, count: number): string =>
  isPartial ? `${tr("Selection (")}${articleCountText(count)})` : tr("Total TTC");
export const returnedPointsText = ({ loyaltyLeft }: Pick<Order, "loyaltyLeft">, points: number): string =>
  tr("Rendu sur le compte fidélité : {{p0}}", { p0: formatLoyaltyCount(points, loyaltyLeft?.unit) });

/** Of a card at their table this till is not told, and would ask for that part again: who serves them knows. */
export function paidApartText(orders: readonly Order[]): string | undefined {
  if (!orders.some(mayHavePaidApart)) return undefined;

  const isHere = (name: string) => name === authStore.getState().user?.name;
  const p0 = [...new Set(orders.flatMap(({ userName: name }) => (name && !isHere(name) ? name : [])))].join(", ");

  return p0
    ? tr("Si une part a été payée par carte, le reste s’encaisse à la table : demande à {{p0}}.", { p0 })
    : tr("Si une part a été payée par carte, le reste s’encaisse à la table.");
}
