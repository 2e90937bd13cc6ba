import { useState } from "react";
import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import { type OptionCatalogEntry, updateCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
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

const SALE_STOP_OVER = { temporaryUnavailableUntil: null, temporaryUnavailableReason: null };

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

  const update = (context: string, changes: Parameters<typeof updateCatalogEntry>[1], success: string) =>
    run(
      context,
      async () => {
        const ids = new Set<string>();
        await eachOf(selected, async (row) => ids.add(await ensureCatalogEntryId(row, entries)));
        await eachOf([...ids], (id) => updateCatalogEntry(id, changes));
      },
      success,
      tr("Erreur traitement en lot"),
    );

  return {
    isBusy,
    onMarkAvailable: () =>
      update(
        "bulkAvailable",
        { stock: null, isAvailable: true, ...SALE_STOP_OVER },
        tr("{{p0}} item{{p1}} disponible{{p1}}", plural),
      ),
    onMarkTemporaryUnavailable: (until: string, reason: string) =>
      update(
        "bulkTemporaryUnavailable",
        { isAvailable: false, temporaryUnavailableUntil: until, temporaryUnavailableReason: reason || null },
        tr("{{p0}} item{{p1}} en rupture temporaire", plural),
      ),
    onMarkUnavailable: () =>
      update(
        "bulkUnavailable",
        { stock: 0, isAvailable: false, ...SALE_STOP_OVER },
        tr("{{p0}} item{{p1}} en rupture", plural),
      ),
    onDelete: async () => {
      if (!(await confirm(tr("Supprimer"), tr("Supprimer {{p0}} item{{p1}} ?", plural), "danger"))) return;
      await run(
        "bulkDelete",
        async () => eachOf(selected, deleteItemCascade, 1),
        tr("{{p0}} item{{p1}} supprime{{p1}}", plural),
        tr("Suppression impossible"),
      );
    },
  };
}
