import { TriangleAlert } from "lucide-react";
import { allergenLabel } from "@/core/menu/allergens";
import type { Product } from "@/core/menu/menu";
import { formatMoney, tr } from "@/i18n";
import { effectivePriceOf } from "@/pricing/productPrice";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";

export interface ProductInfoModalProps {
  item: Pick<Product, "name" | "image" | "price" | "effectivePrice" | "description" | "allergens">;
  onClose: () => void;
}

/** What staff and customers may want to know of a product. It sells nothing. */
export function ProductInfoModal({ item, onClose }: ProductInfoModalProps) {
  return (
    <DialogFrame label={tr("Détails du produit")} maxWidth="max-w-md" onDismiss={onClose}>
      <DialogHeader onClose={onClose}>{item.name}</DialogHeader>
      <DialogBody>
        {item.image && (
          <div className="relative mx-auto mb-4 aspect-square w-full max-w-72 rounded-md bg-surface-2">
            <img
              src={item.image}
              alt=""
              decoding="async"
              className="absolute inset-0 m-auto max-h-[88%] max-w-[90%] rounded-sm object-contain"
            />
          </div>
        )}
        <p className="font-display text-2xl font-bold tabular-nums">{formatMoney(effectivePriceOf(item))}</p>
        {item.description ? (
          <p className="mt-2 text-muted">{item.description}</p>
        ) : (
          <p className="mt-2 text-muted italic">{tr("Aucune description disponible.")}</p>
        )}
        {item.allergens.length > 0 && (
          <p className="mt-3 flex items-start gap-2 text-warning">
            <TriangleAlert aria-hidden size={18} className="mt-0.5 shrink-0" />
            <span>
              {tr("Allergenes :")} {item.allergens.map(allergenLabel).join(", ")}
            </span>
          </p>
        )}
      </DialogBody>
    </DialogFrame>
  );
}
