import { useState } from "react";
import { updateStockQuantity } from "@/back_office/shared/stock/products";
import { shownStock, type StockUpdate } from "@/back_office/shared/stock/records";
import { reportError } from "@/core/errors/reportError";
import { eachOf } from "@/core/lib/eachOf";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { Stock } from "../useStock";

/** Takes many products off sale, or puts them back. Those that the server did not take stay selected. */
export function useBulkStock(stock: Stock, onSaved: (id: string) => void) {
  const [isBusy, setBusy] = useState(false);

  const update = async (ids: readonly string[], changesOf: (id: string) => StockUpdate) => {
    setBusy(true);
    let failed = 0;
    await eachOf(ids, async (id) => {
      try {
        const { data } = await updateStockQuantity(id, changesOf(id));
        stock.updateProduct(id, shownStock(data));
        onSaved(id);
      } catch (error) {
        failed += 1;
        reportError("StockOverview:bulk", error);
      }
    });
    setBusy(false);
    if (failed > 0) toast(tr("Erreur lors de la mise a jour groupee"), "error");
    else toast(tr("{{p0}} produit{{p1}} mis a jour", { p0: ids.length, p1: ids.length > 1 ? "s" : "" }), "success");
  };

  return { isBusy, update };
}
