import { TriangleAlert, X } from "lucide-react";
import type { Product } from "@/core/menu/menu";
import { formatMoney, tr } from "@/i18n";
import { DialogLayer, useFocusTrap } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";
import { effectivePriceOf } from "@/pricing/productPrice";

export interface ProductInfoModalProps {
  item: Pick<Product, "name" | "image" | "price" | "effectivePrice" | "description" | "allergens">;
  onClose: () => void;
}

/** What staff and customers may want to know of a product. It sells nothing. */
export function ProductInfoModal({ item, onClose }: ProductInfoModalProps) {
  const trap = useFocusTrap({ focus: "first" });
  return (
    <DialogLayer className={cn(ds.overlay, "p-4")} onDismiss={onClose}>
      <div ref={trap} role="dialog" aria-modal="true" aria-label={tr("Détails du produit")} className={cn(ds.modal, "flex max-h-full w-full max-w-md flex-col overflow-hidden")}>
        <header className="flex shrink-0 items-center gap-3 border-b border-border py-2 ps-5 pe-2">
          <h2 className={cn(ds.text.dialogTitle, "min-w-0 flex-1 break-words")}>{item.name}</h2>
          <button type="button" onClick={onClose} aria-label={tr("Fermer")} title={tr("Fermer")} className={ds.iconButton}>
            <X aria-hidden size={20} />
          </button>
        </header>
        <div className="min-h-0 overflow-y-auto overscroll-contain p-5">
          {item.image && (
            <div className="relative mx-auto mb-4 aspect-square w-full max-w-72 rounded-md bg-surface-2">
              <img src={item.image} alt="" decoding="async" className="absolute inset-0 m-auto max-h-[88%] max-w-[90%] rounded-sm object-contain" />
            </div>
          )}
          <p className="font-display text-2xl font-bold tabular-nums">{formatMoney(effectivePriceOf(item))}</p>
          {item.description ? <p className="mt-2 text-muted">{item.description}</p> : <p className="mt-2 text-muted italic">{tr("Aucune description disponible.")}</p>}
          {item.allergens.length > 0 && (
            <p className="mt-3 flex items-start gap-2 text-warning">
              <TriangleAlert aria-hidden size={18} className="mt-0.5 shrink-0" />
              <span>
                {tr("Allergenes :")} {item.allergens.join(", ")}
              </span>
            </p>
          )}
        </div>
      </div>
    </DialogLayer>
  );
}
