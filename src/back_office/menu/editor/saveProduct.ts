import { useState } from "react";
import { getDuplicateNameConflict } from "@/back_office/shared/catalogue/duplicateName";
import {
  createProduct,
  type NewProduct,
  type ProductChanges,
  readAdminProducts,
  updateProduct,
} from "@/back_office/shared/catalogue/products";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import type { ConfirmChoice } from "@/back_office/shared/useAdminConfirm";
import { failedAnswer } from "@/core/http/failures";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { buildPayload, productCopy, productForm } from "./productForm";

export type CreateOutcome =
  | { status: "created"; product: AdminProduct; duplicate: boolean }
  | { status: "kept-existing"; name: string }
  | { status: "cancelled" };

/** Creates a product. When the category has one of that name, the person decides. */
export async function createProductWithDuplicateCheck(
  confirmChoice: ConfirmChoice,
  payload: NewProduct,
): Promise<CreateOutcome> {
  try {
    return { status: "created", product: await createProduct(payload), duplicate: false };
  } catch (error) {
    const conflict = getDuplicateNameConflict(error);
    if (!conflict) throw error;

    const choice = await confirmChoice(
      tr("Article déjà existant"),
      tr('Un article "{{p0}}" existe déjà dans cette catégorie. Que voulez-vous faire ?', { p0: conflict.name }),
      tr("Fusionner sur l'existant"),
      tr("Créer quand même un doublon"),
    );

    if (!choice) return { status: "cancelled" };
    if (choice === "primary") return { status: "kept-existing", name: conflict.name };
    return { status: "created", product: await createProduct({ ...payload, force: true }), duplicate: true };
  }
}

function tellOutcome(outcome: CreateOutcome) {
  if (outcome.status === "kept-existing")
    toast(tr('"{{p0}}" existant conservé, rien à créer', { p0: outcome.name }), "info");
  if (outcome.status === "created")
    toast(outcome.duplicate ? tr("Article cree (doublon volontaire)") : tr("Article cree"), "success");
}

export interface ProductSave {
  /** None for a new product. */
  product: AdminProduct | undefined;
  fields: NewProduct | ProductChanges;
}

/**
 * The writes of the product editor, for the lists that it stands beside. Each tells whether it was done: a refused save
 * leaves the editor as it is.
 */
export function useProductSaves(
  confirmChoice: ConfirmChoice,
  /** Brings a new product into the list in which it was made. */
  putInList: (created: AdminProduct) => Promise<void>,
  onDone: (created?: AdminProduct) => void,
) {
  const [isSaving, setSaving] = useState(false);

  const run = async (work: () => Promise<boolean>, failure: string): Promise<boolean> => {
    setSaving(true);

    try {
      return await work();
    } catch {
      toast(failure, "error");
      return false;
    } finally {
      setSaving(false);
    }
  };

  const save = ({ product, fields }: ProductSave) =>
    run(async () => {
      if (product) {
        try {
          await updateProduct(product.id, fields, async () => {
            const now = (await readAdminProducts()).find(({ id }) => id === product.id);
            return now && buildPayload(productForm(now));
          });
        } catch (error) {
          if (failedAnswer(error).status !== 404) throw error;
          toast(tr("Cet article n'existe plus : quelqu'un l'a supprimé entre-temps."), "error");
          // The list lets go of it. The editor keeps what was typed, for a copy.
          onDone();
          return false;
        }

        toast(tr("Article modifie"), "success");
        onDone();
        return true;
      }

      const outcome = await createProductWithDuplicateCheck(confirmChoice, fields as NewProduct);
      if (outcome.status === "cancelled") return false;

      tellOutcome(outcome);
      if (outcome.status === "created") await putInList(outcome.product);
      onDone(outcome.status === "created" ? outcome.product : undefined);
      return true;
    }, tr("Erreur sauvegarde"));
  const duplicate = (product: AdminProduct) =>
    run(async () => {
      await putInList(await createProduct(productCopy(product)));
      toast(tr('"{{p0}}" duplique', { p0: product.name }), "success");
      onDone();
      return true;
    }, tr("Erreur duplication"));

  return { isSaving, save, duplicate };
}
