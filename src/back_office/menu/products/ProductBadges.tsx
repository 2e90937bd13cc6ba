import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

const small = cn(ds.badge.base, "px-1.5 py-0.5");

export const VisibilityBadges = ({
  visibleOnKiosk,
  visibleOnline,
}: Pick<AdminProduct, "visibleOnKiosk" | "visibleOnline">) => (
  <>
    {!visibleOnKiosk && <span className={cn(small, ds.badge.neutral)}>{tr("Caché borne")}</span>}
    {!visibleOnline && <span className={cn(small, ds.badge.neutral)}>{tr("Caché Brivon")}</span>}
  </>
);

export const ProductBadges = ({ product }: { product: AdminProduct }) => (
  <>
    {product.isPopular && <span className={cn(small, ds.badge.action)}>{tr("Populaire")}</span>}
    {product.isNew && <span className={cn(small, ds.badge.success)}>{tr("Nouveau")}</span>}
    {product.isPromo && <span className={cn(small, ds.badge.warning)}>{tr("Promo")}</span>}
    <VisibilityBadges {...product} />
  </>
);
