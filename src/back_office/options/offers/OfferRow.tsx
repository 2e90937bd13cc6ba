import { CalendarDays, Clock, Eye, EyeOff, Megaphone, Pencil, Trash2 } from "lucide-react";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { tr, trPlural } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { RowPicture } from "../shared/RowPicture";
import { countOfferTargets, discountBadge, formatOfferDates, formatOfferSlot } from "./offerList";
import type { Offer } from "./offers";

interface OfferRowProps {
  offer: Offer;
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  isOpen: boolean;
  isBusy: boolean;
  onToggle: () => void;
  onEdit: () => void;
  onDelete: () => void;
}

function Targets({ offer, products, categories }: Pick<OfferRowProps, "offer" | "products" | "categories">) {
  const counts = countOfferTargets(offer, products, categories);
  if (counts.products + counts.categories === 0) return <span>{tr("applicable a tout")}</span>;

  return (
    <>
      {counts.products > 0 && <span>{trPlural(counts.products, "{{n}} produit", "{{n}} produits")}</span>}
      {counts.categories > 0 && <span>{trPlural(counts.categories, "{{n}} catégorie", "{{n}} catégories")}</span>}
    </>
  );
}

export function OfferRow({ offer, products, categories, isOpen, isBusy, onToggle, onEdit, onDelete }: OfferRowProps) {
  const { name, active, badgeText, priority, description } = offer;
  const discount = discountBadge(offer);
  const slot = formatOfferSlot(offer);
  const action = (label: string, Icon: typeof Eye, run: () => void, disabled = false) => (
    <button
      type="button"
      title={label}
      aria-label={`${label} ${name}`}
      disabled={disabled}
      onClick={run}
      className={ds.iconButton}
    >
      <Icon aria-hidden size={18} />
    </button>
  );

  return (
    <li
      className={cn(
        ds.card,
        "flex flex-wrap items-center gap-x-3 gap-y-1 p-3",
        isOpen && "inset-ring-2 inset-ring-action/40",
      )}
    >
      <div className="flex min-w-0 flex-1 basis-56 items-center gap-3">
        <RowPicture image={offer.image} icon={Megaphone} />
        <div className="min-w-0">
          <p className="flex flex-wrap items-center gap-1.5">
            <span className={cn("break-words font-semibold", !active && "text-muted line-through")}>{name}</span>
            {badgeText && <span className={cn(ds.badge.base, ds.badge.action, "py-0.5")}>{badgeText}</span>}
            {discount && <span className={cn(ds.badge.base, ds.badge.success, "py-0.5 tabular-nums")}>{discount}</span>}
            {priority > 0 && (
              <span className={cn(ds.badge.base, ds.badge.neutral, "py-0.5 tabular-nums")}>P{priority}</span>
            )}
          </p>
          {description && <p className="line-clamp-2 text-sm text-muted">{description}</p>}
          <p className="mt-0.5 flex flex-wrap items-center gap-x-3 gap-y-0.5 text-xs text-muted tabular-nums">
            <span className="flex items-center gap-1">
              <CalendarDays aria-hidden size={12} />
              {formatOfferDates(offer)}
            </span>
            {slot && (
              <span className="flex items-center gap-1">
                <Clock aria-hidden size={12} />
                {slot}
              </span>
            )}
            <Targets offer={offer} products={products} categories={categories} />
          </p>
        </div>
      </div>
      <div className="ms-auto flex">
        {action(active ? tr("Desactiver") : tr("Activer"), active ? Eye : EyeOff, onToggle, isBusy)}
        {action(tr("Modifier"), Pencil, onEdit)}
        {action(tr("Supprimer"), Trash2, onDelete, isBusy)}
      </div>
    </li>
  );
}
