/*
 * Fits the shared stock editor to an option's catalogue entry. A save first obtains the entry's
 * id, writes the fields straight to the catalogue, hands the saved entry up through onSaved and
 * gives the editor its stock back. The item's draft form takes no part in this.
 */
import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import { type OptionCatalogEntry, updateCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import type { StockRecord } from "@/back_office/shared/stock/records";
import { StockEditor } from "@/back_office/shared/stock/StockEditor";
import { tr } from "@/i18n";

interface CatalogItemStockTabProps {
  entry: OptionCatalogEntry | undefined;
  sample: FlatOptionItem | undefined;
  /** The entry that carries the stock, made or linked where there is none yet. */
  ensureEntryId: () => Promise<string>;
  onSaved: (entry: OptionCatalogEntry) => void;
}

/**
 * The entry's `stock` is called `quantity` in the editor; `save` below turns the name back.
 */
const stockOf = ({
  stock,
  isAvailable,
  lowStockThreshold,
  temporaryUnavailableUntil,
  temporaryUnavailableReason,
}: OptionCatalogEntry): StockRecord => ({
  quantity: stock,
  isAvailable,
  lowStockThreshold,
  temporaryUnavailableUntil,
  temporaryUnavailableReason,
});

/** The stock of an option item, written by itself. */
export function CatalogItemStockTab({ entry, sample, ensureEntryId, onSaved }: CatalogItemStockTabProps) {
  // Also guards ensureEntryId, whose caller casts the sample without a check of its own.
  if (!sample)
    return <p className="text-sm text-muted">{tr("Le stock sera disponible apres la creation de l'item.")}</p>;

  return (
    <StockEditor
      stock={entry && stockOf(entry)}
      context="CatalogItemStockTab:updateCatalogEntry"
      save={async ({
        quantity,
        isAvailable,
        lowStockThreshold,
        temporaryUnavailableUntil,
        temporaryUnavailableReason,
      }) => {
        // Drops undefined only: 0, false and null are values to be written. A quantity of 0 with
        // nothing else set gives { stock: 0 }.
        const named = Object.entries({
          stock: quantity,
          isAvailable,
          lowStockThreshold,
          temporaryUnavailableUntil,
          temporaryUnavailableReason,
        }).filter(([, value]) => value !== undefined);
        // The id comes first. If it cannot be had, the rejection goes to the editor and no stock
        // is written.
        const saved = await updateCatalogEntry(await ensureEntryId(), Object.fromEntries(named));
        onSaved(saved);
        return stockOf(saved);
      }}
    />
  );
}
