import { useState } from "react";
import { bulkUpdateProducts } from "@/back_office/shared/catalogue/products";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import type { PricedMenu } from "@/back_office/shared/prices/usePriceDrafts";
import { withNames } from "@/back_office/shared/selection/withNames";
import { backOnSale, OFF_SALE, offSaleUntil, updateStockQuantity } from "@/back_office/shared/stock/products";
import type { StockUpdate } from "@/back_office/shared/stock/records";
import { reportError } from "@/core/errors/reportError";
import { eachOf } from "@/core/lib/eachOf";
import { plural } from "@/core/lib/text";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { Confirm } from "@/ui/dialogs";
import { deletionQuestion } from "../products/deletionQuestion";

interface BulkOptions {
  selected: readonly string[];
  products: readonly AdminProduct[];
  /** The one that the list shows; none for the whole restaurant. */
  menu: PricedMenu;
  confirm: Confirm;
  onDone: () => void;
}

/** What the article list does with all that is selected, shown or not. */
export function useArticleBulkActions({ selected, products, menu, confirm, onDone }: BulkOptions) {
  const [isBusy, setBusy] = useState(false);

  const run = async (context: string, work: () => Promise<string>) => {
    setBusy(true);

    try {
      toast(await work(), "success");
      onDone();
    } catch (error) {
      reportError(context, error);
      toast(tr("Erreur traitement en lot"), "error");
    } finally {
      setBusy(false);
    }
  };

  const productIds = [...selected];
  const count = productIds.length;

  const setStocks = async (update: (product: AdminProduct | undefined) => StockUpdate): Promise<number> => {
    const { affected } = await bulkUpdateProducts({ action: "toggle", productIds, active: true });
    const byId = new Map(products.map((product) => [product.id, product]));
    await eachOf(productIds, (id) => updateStockQuantity(id, update(byId.get(id))));
    return affected;
  };

  return {
    isBusy,
    onMarkAvailable: () =>
      run("bulk:available", async () => {
        const affected = await setStocks((product) => backOnSale(product?.stock));

        return tr("{{p0}} article{{p1}} disponible{{p2}}", {
          p0: affected,
          p1: plural(affected),
          p2: plural(affected),
        });
      }),
    onMarkTemporaryUnavailable: (until: string, reason: string) =>
      run("bulk:temporary-unavailable", async () => {
        await setStocks(() => offSaleUntil(until, reason));
        return tr("{{p0}} article{{p1}} en rupture temporaire", { p0: count, p1: plural(count) });
      }),
    onMarkUnavailable: () =>
      run("bulk:unavailable", async () => {
        await setStocks(() => OFF_SALE);
        return tr("{{p0}} article{{p1}} en rupture", { p0: count, p1: plural(count) });
      }),
    onDelete: async () => {
      const chosen = productIds.flatMap((id) => products.find((product) => product.id === id) ?? []);
      const question = withNames(deletionQuestion(count, menu), chosen);
      if (!(await confirm(tr("Supprimer"), question, "danger"))) return;
      await run("bulk:delete", async () => {
        const { affected } = await bulkUpdateProducts({ action: "delete", productIds });
        return tr("{{p0}} article{{p1}} supprime{{p1}}", { p0: affected, p1: plural(affected) });
      });
    },
  };
}
