import { useState } from "react";
import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import { type OptionCatalogEntry, updateCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { withNames } from "@/back_office/shared/selection/withNames";
import { hasRunOut, OFF_SALE, offSaleUntil } from "@/back_office/shared/stock/products";
import { reportError } from "@/core/errors/reportError";
import { eachOf } from "@/core/lib/eachOf";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { Confirm } from "@/ui/dialogs";
import { deleteItemCascade, ensureCatalogEntryId } from "./catalogWrites";

interface BulkOptions {
  selected: readonly FlatOptionItem[];
  entries: readonly OptionCatalogEntry[];
  confirm: Confirm;
  onDone: () => void;
  /** Part of the work may be done. */
  onFailed: () => void;
}

/** What the list does with all that is selected, shown or not. */
export function useCatalogBulkActions({ selected, entries, confirm, onDone, onFailed }: BulkOptions) {
  const [isBusy, setBusy] = useState(false);
  const count = selected.length;
  const plural = { p0: count, p1: count > 1 ? "s" : "" };

  const run = async (context: string, work: () => Promise<unknown>, success: string, failure: string) => {
    setBusy(true);

    try {
      await work();
      toast(success, "success");
      onDone();
    } catch (error) {
      reportError(`CatalogTab:${context}`, error);
      toast(failure, "error");
      onFailed();
    } finally {
      setBusy(false);
    }
  };

  const update = (
    context: string,
    changesOf: (entry: OptionCatalogEntry | undefined) => Parameters<typeof updateCatalogEntry>[1],
    success: string,
  ) =>
    run(
      context,
      async () => {
        const ids = new Set<string>();
        await eachOf(selected, async (row) => ids.add(await ensureCatalogEntryId(row, entries)));
        await eachOf([...ids], (id) => updateCatalogEntry(id, changesOf(entries.find((entry) => entry.id === id))));
      },
      success,
      tr("Erreur traitement en lot"),
    );

  return {
    isBusy,
    onMarkAvailable: () =>
      update(
        "bulkAvailable",
        (entry) => ({ ...OFF_SALE, isAvailable: true, ...(hasRunOut(entry?.stock) ? { stock: null } : {}) }),
        tr("{{p0}} item{{p1}} disponible{{p1}}", plural),
      ),
    onMarkTemporaryUnavailable: (until: string, reason: string) =>
      update(
        "bulkTemporaryUnavailable",
        () => offSaleUntil(until, reason || null),
        tr("{{p0}} item{{p1}} en rupture temporaire", plural),
      ),
    onMarkUnavailable: () => update("bulkUnavailable", () => OFF_SALE, tr("{{p0}} item{{p1}} en rupture", plural)),
    onDelete: async () => {
      const question = withNames(tr("Supprimer {{p0}} item{{p1}} ?", plural), selected);
      if (!(await confirm(tr("Supprimer"), question, "danger"))) return;
      await run(
        "bulkDelete",
        async () => eachOf(selected, deleteItemCascade, 1),
        tr("{{p0}} item{{p1}} supprime{{p1}}", plural),
        tr("Suppression impossible"),
      );
    },
  };
}
