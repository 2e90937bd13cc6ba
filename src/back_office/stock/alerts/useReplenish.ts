import { useState } from "react";
import { fetchOptionCatalog, updateCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { addStockMovement } from "@/back_office/shared/stock/movements";
import { fetchStockProducts } from "@/back_office/shared/stock/products";
import { shownStock } from "@/back_office/shared/stock/records";
import { parseStockInteger } from "@/back_office/shared/stock/stockForm";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { usePrompt } from "@/ui/dialogs";
import type { Stock } from "../useStock";
import { alertsIn, missingCount, type StockAlertRow } from "./stockAlerts";

/** The same alert as it stands now: since the list was read, others have sold and restocked. */
async function alertNow({ entityType, id, kind }: StockAlertRow): Promise<StockAlertRow | undefined> {
  const [products, entries] =
    entityType === "product" ? [(await fetchStockProducts()).data, []] : [[], await fetchOptionCatalog()];

  return alertsIn({ products, entries }).find((row) => row.id === id && row.kind === kind);
}

/** An option has no movements: the server takes its new count. */
async function countOption(id: string, received: number) {
  const entry = (await fetchOptionCatalog()).find((each) => each.id === id);
  return updateCatalogEntry(id, { stock: (entry?.stock ?? 0) + received });
}

/** Counts what has come. How many that are, the alert can only suggest: what was ordered is still on its way. */
export function useReplenish(stock: Stock) {
  const [busyId, setBusyId] = useState<string>();
  const { prompt, dialog } = usePrompt();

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

      const answer = await prompt(`${tr("Entrée de stock")} : ${name}`, [
        {
          key: "received",
          label: tr("Quantité reçue"),
          type: "number",
          min: 1,
          defaultValue: String(missingCount(now)),
        },
      ]);

      if (!answer) return;

      const quantity = parseStockInteger(answer.received ?? "");
      if (!quantity) return toast(tr("Quantite invalide"), "error");

      if (entityType === "product") {
        const movement = { type: "IN", quantity, reason: tr("Entrée de stock") } as const;
        stock.updateProduct(id, shownStock((await addStockMovement(id, movement)).stock));
      } else stock.updateEntry(id, await countOption(id, quantity));
      toast(tr("{{p0}} reapprovisionne ({{p1}})", { p0: name, p1: `+${quantity}` }), "success");
    } catch (error) {
      reportError("StockAlerts:replenish", error);
      toast(tr("Erreur"), "error");
    } finally {
      setBusyId(undefined);
    }
  };

  return { busyId, replenishAlert, dialog };
}
