import { useState } from "react";
import { deleteProduct, updateProduct } from "@/back_office/shared/catalogue/products";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import type { PricedMenu } from "@/back_office/shared/prices/usePriceDrafts";
import { withNames } from "@/back_office/shared/selection/withNames";
import { backOnSale, OFF_SALE, offSaleUntil, updateStockQuantity } from "@/back_office/shared/stock/products";
import type { StockUpdate } from "@/back_office/shared/stock/records";
import { reportError } from "@/core/errors/reportError";
import { plural } from "@/core/lib/text";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { Confirm } from "@/ui/dialogs";
import { deletionQuestion } from "../products/deletionQuestion";

function tellOutcome(count: number, failed: number) {
  if (failed === 0) toast(tr("{{p0}} article{{p1}} mis a jour", { p0: count, p1: plural(count) }), "success");
  else if (failed === count)
    toast(
      tr("Echec : {{p0}} article{{p1}} non traite{{p2}}", { p0: failed, p1: plural(failed), p2: plural(failed) }),
      "error",
    );
  else toast(tr("{{p0}}/{{p1}} ok, {{p2}} en echec", { p0: count - failed, p1: count, p2: failed }), "info");
}

interface BulkOptions {
  selected: ReadonlySet<string>;
  products: readonly AdminProduct[];
  /** The one that the list shows; none for the whole restaurant. */
  menu: PricedMenu;
  confirm: Confirm;
  onDone: () => void;
}

/** What the tree does with the selected products, one after the other: one that fails stops none. */
export function useTreeBulkActions({ selected, products, menu, confirm, onDone }: BulkOptions) {
  const [isBusy, setBusy] = useState(false);

  const run = async (tag: string, work: (id: string) => Promise<unknown>) => {
    const ids = [...selected];
    let failed = 0;
    setBusy(true);

    for (const id of ids) {
      try {
        await work(id);
      } catch (error) {
        reportError(`bulk:${tag}`, error);
        failed += 1;
      }
    }

    setBusy(false);
    onDone();
    tellOutcome(ids.length, failed);
  };

  const setStock = (update: (product: AdminProduct | undefined) => StockUpdate) => async (id: string) => {
    await updateProduct(id, { active: true });
    await updateStockQuantity(id, update(products.find((product) => product.id === id)));
  };

  return {
    isBusy,
    onMarkAvailable: () =>
      run(
        "activate",
        setStock((product) => backOnSale(product?.stock)),
      ),
    onMarkTemporaryUnavailable: (until: string, reason: string) =>
      run(
        "temporary-unavailable",
        setStock(() => offSaleUntil(until, reason)),
      ),
    onMarkUnavailable: () =>
      run(
        "rupture",
        setStock(() => OFF_SALE),
      ),
    onDelete: async () => {
      const chosen = [...selected].flatMap((id) => products.find((product) => product.id === id) ?? []);
      const question = withNames(deletionQuestion(selected.size, menu), chosen);
      if (await confirm(tr("Supprimer"), question, "danger")) await run("delete", deleteProduct);
    },
  };
}
