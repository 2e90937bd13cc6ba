import { useEffect, useId, useState } from "react";
import { Field } from "@/back_office/shared/Field";
import { addStockMovement } from "@/back_office/shared/stock/movements";
import { fetchStockProducts } from "@/back_office/shared/stock/products";
import type { StockRecord } from "@/back_office/shared/stock/records";
import { parseStockInteger } from "@/back_office/shared/stock/stockForm";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { RefusedEntry } from "@/ui/settings";
import { guardedNavigate } from "@/ui/unsaved";

interface StockEntryDialogProps {
  onClose: () => void;
  onSaved: (productId: string, stock: StockRecord) => void;
}

/** A delivery of one product. */
export function StockEntryDialog({ onClose, onSaved }: StockEntryDialogProps) {
  const products = useLoaded("tracked", async () =>
    (await fetchStockProducts()).data.filter(({ quantity }) => quantity !== null),
  );
  const [productId, setProductId] = useState("");
  const [quantityText, setQuantityText] = useState("");
  const [reason, setReason] = useState(() => tr("Entrée de stock"));
  const id = useId();
  const quantity = parseStockInteger(quantityText);
  const { value, error, isLoading } = products;
  useEffect(() => {
    if (error) toast(tr("Impossible de charger les produits suivis"), "error");
  }, [error]);

  const { isSaving, save } = useGuardedSave({
    isDirty: quantityText.trim() !== "" || reason.trim() !== tr("Entrée de stock"),
    write: async () => {
      if (productId === "") throw new RefusedEntry(tr("Choisir un produit"));
      if (!quantity) throw new RefusedEntry(tr("Quantite invalide"));

      const { stock } = await addStockMovement(productId, {
        type: "IN",
        quantity,
        reason: reason.trim() || tr("Entrée de stock"),
      });

      toast(tr("Entrée de stock enregistrée"), "success");
      onSaved(productId, stock);
      onClose();
    },
    onFailed: (failure) => {
      reportError("StockEntryDialog:save", failure);
      toast(tr("Impossible d’enregistrer l’entrée de stock"), "error");
    },
  });

  const prompt = () => {
    if (isLoading) return tr("Chargement...");
    if (error) return tr("Impossible de charger les produits suivis");
    return value?.length ? tr("Choisir un produit") : tr("Aucun produit suivi en quantité");
  };

  return (
    <ModalShell
      title={tr("Entrée de stock")}
      onClose={() => guardedNavigate(onClose)}
      footer={
        <POSButton disabled={isSaving || productId === "" || !quantity} onClick={() => void save()} className="w-full">
          {isSaving ? tr("Enregistrement...") : tr("Enregistrer l’entrée")}
        </POSButton>
      }
    >
      <div className="flex flex-col gap-4">
        <Field label={tr("Produit suivi en quantité")} htmlFor={`${id}-product`}>
          <select
            id={`${id}-product`}
            disabled={isLoading}
            value={productId}
            onChange={(event) => setProductId(event.target.value)}
            className={cn(ds.select, "w-full")}
          >
            <option value="">{prompt()}</option>
            {value?.map((product) => (
              <option key={product.id} value={product.id}>
                {product.name} — {product.quantity} {tr("en stock")}
              </option>
            ))}
          </select>
        </Field>
        <Field
          label={tr("Quantité reçue")}
          htmlFor={`${id}-quantity`}
          error={quantity === undefined && tr("Quantite invalide")}
        >
          <input
            id={`${id}-quantity`}
            inputMode="decimal"
            autoComplete="off"
            value={quantityText}
            onChange={(event) => setQuantityText(event.target.value)}
            className={ds.form.input}
          />
        </Field>
        <Field label={tr("Motif")} htmlFor={`${id}-reason`}>
          <input
            id={`${id}-reason`}
            value={reason}
            maxLength={500}
            onChange={(event) => setReason(event.target.value)}
            className={ds.form.input}
          />
        </Field>
      </div>
    </ModalShell>
  );
}
