/*
 * Edits the reorder settings of a product: the automatic reminder, the supplier and the quantity
 * to order. The reminder and the quantity go through the save function of the parent, which also
 * does the toasts and the error handling. The supplier has a request of its own, so choose repeats
 * those steps here and then patches the product. The controls show the values of the product prop,
 * not local copies, and so change once the parent passes the new product down.
 */
import { useId, useState } from "react";
import { Field } from "@/back_office/shared/Field";
import type { StockProduct, StockUpdate } from "@/back_office/shared/stock/records";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, ToggleSwitch } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";
import { assignStockSupplier, fetchSuppliers } from "../suppliers/suppliers";
import { CountField } from "./CountField";
import { PanelSection } from "./PanelSection";

interface ReorderSectionProps {
  product: StockProduct;
  /**
   * Answers false on failure after having told the user, so callers here need no catch.
   */
  save: (changes: StockUpdate, done: string) => Promise<boolean>;
  onProductUpdate: (id: string, patch: Partial<StockProduct>) => void;
}

/** From whom a product is ordered, and whether the till reminds of it. */
export function ReorderSection({ product, save, onProductUpdate }: ReorderSectionProps) {
  const { autoReorder, reorderQuantity, supplierId, supplierName } = product;
  const suppliers = useLoaded("stock-suppliers", fetchSuppliers);
  // Covers only the supplier request and locks the select meanwhile, so two choices cannot
  // overtake each other.
  const [isSaving, setSaving] = useState(false);
  const id = useId();

  // Links a supplier, or unlinks it with null, which the empty option of the select is turned
  // into.
  const choose = async (chosenId: string | null) => {
    setSaving(true);

    try {
      await assignStockSupplier(product.id, chosenId);
      // The name goes along with the id because the subtitle of the panel shows it. It is looked
      // up in the loaded list, which is there by then, as the select stays disabled without it.
      // Unlinking finds no match and sets the name to null.
      onProductUpdate(product.id, {
        supplierId: chosenId,
        supplierName: suppliers.value?.find((supplier) => supplier.id === chosenId)?.name ?? null,
      });
      toast(tr("Fournisseur mis a jour"), "success");
    } catch (error) {
      // The product is not patched on this path, so the select keeps showing the supplier that was
      // linked before.
      reportError("ItemDetailPanel:assignStockSupplier", error);
      toast(tr("Erreur"), "error");
    } finally {
      setSaving(false);
    }
  };

  // What is linked stays readable while the list is on its way, or does not come.
  const offered = suppliers.value ?? (supplierId ? [{ id: supplierId, name: supplierName ?? "" }] : []);
  // Only a list that has loaded and is empty gives the hint. While it is loading or after a
  // failure, value has no length of 0, so nobody is told that there are no suppliers.
  const hint =
    suppliers.value?.length === 0
      ? tr("Aucun fournisseur enregistre — ajoute-en un depuis l'onglet Fournisseurs.")
      : undefined;

  return (
    <PanelSection title={tr("Reassort & fournisseur")} count={autoReorder ? 1 : 0}>
      <div className="flex items-center justify-between gap-3">
        <div>
          <p className="text-sm font-semibold">{tr("Reassort automatique")}</p>
          <p className="text-sm text-muted">{tr("Suggere une commande quand le seuil bas est atteint")}</p>
        </div>
        <ToggleSwitch
          checked={autoReorder}
          label={tr("Reassort automatique")}
          onChange={(next) =>
            void save(
              { autoReorder: next },
              next ? tr("Reassort automatique active") : tr("Reassort automatique desactive"),
            )
          }
        />
      </div>
      <Field
        label={tr("Fournisseur")}
        htmlFor={`${id}-supplier`}
        error={Boolean(suppliers.error) && loadFailureText(suppliers.error)}
        {...(hint ? { hint } : {})}
      >
        <select
          id={`${id}-supplier`}
          disabled={isSaving || !suppliers.value}
          value={supplierId ?? ""}
          onChange={(event) => void choose(event.target.value || null)}
          className={cn(ds.select, "w-full")}
        >
          <option value="">{tr("Aucun")}</option>
          {offered.map((supplier) => (
            <option key={supplier.id} value={supplier.id}>
              {supplier.name}
            </option>
          ))}
        </select>
      </Field>
      {autoReorder && (
        <Field label={tr("Quantite a commander")} htmlFor={`${id}-quantity`}>
          <CountField
            id={`${id}-quantity`}
            isOptional
            value={reorderQuantity}
            placeholder={tr("Ex: 20")}
            onCommit={(count) => save({ reorderQuantity: count }, tr("Quantite de reassort mise a jour"))}
            className="w-full"
          />
        </Field>
      )}
    </PanelSection>
  );
}
