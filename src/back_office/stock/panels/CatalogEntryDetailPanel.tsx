import { type OptionCatalogEntry, updateCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { SidePanel } from "@/back_office/shared/SidePanel";
import { StockBadge } from "@/back_office/shared/stock/StockBadge";
import { reportError } from "@/core/errors/reportError";
import { getAvailabilityStatus } from "@/core/menu/availability";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { itemRow, RESTOCKED_TO } from "../stockRows";
import { ShortageSection } from "./ShortageSection";
import { StockCount } from "./StockCount";

interface CatalogEntryDetailPanelProps {
  entry: OptionCatalogEntry;
  onClose: () => void;
  onEntryUpdate: (id: string, entry: OptionCatalogEntry) => void;
}

/** The stock of an option that several groups share. */
export function CatalogEntryDetailPanel({ entry, onClose, onEntryUpdate }: CatalogEntryDetailPanelProps) {
  const save = async (changes: Parameters<typeof updateCatalogEntry>[1], done: string): Promise<boolean> => {
    try {
      onEntryUpdate(entry.id, await updateCatalogEntry(entry.id, changes));
      toast(done, "success");
      return true;
    } catch (error) {
      reportError("CatalogEntryDetailPanel:updateCatalogEntry", error);
      toast(tr("Erreur"), "error");
      return false;
    }
  };

  const row = itemRow(entry);
  const isStopped = getAvailabilityStatus({ stock: row }) === "temporary_unavailable";

  return (
    <SidePanel
      title={entry.name}
      subtitle={tr("Item (option / supplement)")}
      actions={<StockBadge stock={row} />}
      onClose={onClose}
    >
      <StockCount
        quantity={row.quantity}
        lowStockThreshold={row.lowStockThreshold}
        uncountedNote={!isStopped && tr("Stock illimite : quantite non suivie, toujours disponible.")}
        onCount={(stock) => save({ stock }, tr("Stock mis a jour"))}
        onThreshold={(lowStockThreshold) => save({ lowStockThreshold }, tr("Seuil mis a jour"))}
        onTrack={() => void save({ stock: RESTOCKED_TO }, tr("Stock limite active (10)"))}
        onUntrack={() => void save({ stock: null }, tr("Stock illimite"))}
      />
      {(row.quantity !== null || isStopped) && (
        <ShortageSection
          isStopped={isStopped}
          until={entry.temporaryUnavailableUntil}
          reason={entry.temporaryUnavailableReason}
          onSchedule={(until, reason) =>
            save(
              { isAvailable: false, temporaryUnavailableUntil: until, temporaryUnavailableReason: reason },
              tr("Rupture temporaire programmee"),
            )
          }
          onCancel={() =>
            save(
              { isAvailable: true, temporaryUnavailableUntil: null, temporaryUnavailableReason: null },
              tr("Rupture temporaire annulee"),
            )
          }
        />
      )}
    </SidePanel>
  );
}
