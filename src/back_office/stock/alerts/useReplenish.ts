import { useState } from "react";
import { fetchOptionCatalog, updateCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { fetchStockProducts, updateStockQuantity } from "@/back_office/shared/stock/products";
import { shownStock } from "@/back_office/shared/stock/records";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { Stock } from "../useStock";
import { alertsIn, replenishedCount, type StockAlertRow } from "./stockAlerts";

/** The same alert as it stands now: since the list was read, others have sold and restocked. */
async function alertNow({ entityType, id, kind }: StockAlertRow): Promise<StockAlertRow | undefined> {
  const [products, entries] =
    entityType === "product" ? [(await fetchStockProducts()).data, []] : [[], await fetchOptionCatalog()];

  return alertsIn({ products, entries }).find((row) => row.id === id && row.kind === kind);
}

/** Puts back what ran out, as the alert suggests. */
export function useReplenish(stock: Stock) {
  const [busyId, setBusyId] = useState<string>();

  const replenishAlert = async (alert: StockAlertRow) => {
    const { entityType, id, name } = alert;
    setBusyId(id);

    try {
      const now = await alertNow(alert);

      if (!now) {
        toast(tr("{{p0}} a déjà été réapprovisionné", { p0: name }), "info");
        stock.reload();
        return;
      }

      const quantity = replenishedCount(now);
      if (entityType === "product")
        stock.updateProduct(id, shownStock((await updateStockQuantity(id, { quantity })).data));
      else stock.updateEntry(id, await updateCatalogEntry(id, { stock: quantity }));
      toast(tr("{{p0}} reapprovisionne ({{p1}})", { p0: name, p1: quantity }), "success");
    } catch (error) {
      reportError("StockAlerts:replenish", error);
      toast(tr("Erreur"), "error");
    } finally {
      setBusyId(undefined);
    }
  };

  return { busyId, replenishAlert };
}
