import { Tag } from "lucide-react";
import { formatMoney } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import type { ActiveOffer } from "../catalog/offers";
import { ScrollShadowRow } from "../catalog/panel/ScrollShadow";

/** Nothing of an offer that only puts its products forward. */
function offerValue({ discountType, discountValue }: ActiveOffer): string {
  if (!discountType || !Number(discountValue)) return "";

  return ["PERCENT", "PERCENT_OFF"].includes(discountType)
    ? `-${Number(discountValue)}%`
    : `-${formatMoney(discountValue, { compact: true })}`;
}

/** The promotions that run now. Their products already carry the price. */
export const OfferBanner = ({ offers }: { offers: readonly ActiveOffer[] }) => (
  <ScrollShadowRow>
    <ul className="flex w-max gap-2">
      {offers.map((offer) => (
        <li key={offer.id} className={cn(ds.badge.base, ds.badge.action, "shrink-0")}>
          <Tag aria-hidden size={14} />
          <strong>{offerValue(offer)}</strong> {offer.name}
        </li>
      ))}
    </ul>
  </ScrollShadowRow>
);
