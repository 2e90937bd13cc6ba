import type { Order } from "@/core/orders/order";
import { formatLoyaltyCount } from "@/customers/format";
import { dateLocale, tr } from "@/i18n";

export const articleCountText = (count: number): string =>
  tr("{{p0}} article{{p1}}", { p0: count, p1: count > 1 ? "s" : "" });
export const orderDateText = (moment: string): string =>
  new Date(moment).toLocaleDateString(dateLocale(), { day: "2-digit", month: "2-digit", year: "numeric" });
export const orderTotalLabel = (isPartial: boolean, count: number): string =>
  isPartial ? `${tr("Selection (")}${articleCountText(count)})` : tr("Total TTC");
export const returnedPointsText = ({ loyaltyLeft }: Pick<Order, "loyaltyLeft">, points: number): string =>
  tr("Rendu sur le compte fidélité : {{p0}}", { p0: formatLoyaltyCount(points, loyaltyLeft?.unit) });
