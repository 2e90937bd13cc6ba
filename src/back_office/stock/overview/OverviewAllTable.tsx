import { Infinity as InfinityIcon } from "lucide-react";
import { useMemo, useState } from "react";
import { updateCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { updateStockQuantity } from "@/back_office/shared/stock/products";
import { shownStock } from "@/back_office/shared/stock/records";
import { reportError } from "@/core/errors/reportError";
import { plural } from "@/core/lib/text";
import { toast } from "@/core/notify/notifStore";
import { tr, trPlural } from "@/i18n";
import { AdminEmptyState } from "@/ui/kit";
import {
  byName,
  filterStockRows,
  itemRow,
  productRow,
  RESTOCKED_TO,
  type StatusFilter,
  type StockOverviewRow,
  summarizeStock,
} from "../stockRows";
import type { OverviewViewProps } from "./overviewView";
import { StatusFilters } from "./StatusFilters";
import { StockAlertBanner, StockSummaryCards } from "./StockSummary";
import { StockTable } from "./StockTable";

/** Products and shared options in one list. */
export function OverviewAllTable({ stock, lists, search, opened, onOpen, scroller }: OverviewViewProps) {
  const [status, setStatus] = useState<StatusFilter>("all");
  const rows = useMemo(
    () =>
      [...lists.products.map(productRow), ...lists.entries.map((entry) => itemRow(entry, tr("Composant")))].sort(
        byName,
      ),
    [lists],
  );
  const summary = summarizeStock(rows);
  const shown = useMemo(() => filterStockRows(rows, search, status), [rows, search, status]);

  const track = async ({ entityType, id }: StockOverviewRow) => {
    try {
      if (entityType === "product")
        stock.updateProduct(id, shownStock((await updateStockQuantity(id, { quantity: RESTOCKED_TO })).data));
      else stock.updateEntry(id, await updateCatalogEntry(id, { stock: RESTOCKED_TO }));
      toast(tr("Stock limite active (10)"), "success");
    } catch (error) {
      reportError("StockOverview:track", error);
      toast(tr("Erreur"), "error");
    }
  };

  const count = trPlural(shown.length, "{{n}} produit affiché", "{{n}} produits affichés");

  return (
    <>
      <StockSummaryCards
        title={tr("Gestion des stocks")}
        caption={tr("{{p0}} produit{{p1}} au catalogue · {{p2}} suivi{{p3}} en quantité", {
          p0: summary.total,
          p1: plural(summary.total),
          p2: summary.tracked,
          p3: plural(summary.tracked),
        })}
        summary={summary}
        status={status}
        onFilter={setStatus}
        note={<p>{count}</p>}
      />
      <StockAlertBanner alerts={lists.alerts} onShow={status === "all" ? () => setStatus("out") : undefined} />
      <div className="flex items-center justify-between gap-2 max-sm:hidden">
        <StatusFilters status={status} onChange={setStatus} />
        <p className="text-[13px] text-muted tabular-nums">{count}</p>
      </div>
      {shown.length === 0 ? (
        <AdminEmptyState title={tr("Aucun resultat")} description={tr("Modifie la recherche ou le filtre actif.")} />
      ) : (
        <StockTable
          rows={shown}
          scroller={scroller}
          nameLabel={tr("Produit")}
          opened={opened}
          onOpen={onOpen}
          hasRestocks
          action={(row) =>
            row.quantity === null && (
              <button
                type="button"
                title={tr("Suivre la quantité")}
                onClick={() => void track(row)}
                className="focus-halo min-h-11 rounded-sm text-sm font-semibold text-action-text underline-offset-4 can-hover:underline @max-3xl:w-11"
              >
                <span className="@max-3xl:sr-only">{tr("Suivre la quantité")}</span>
                <InfinityIcon aria-hidden size={18} className="mx-auto @3xl:hidden" />
              </button>
            )
          }
        />
      )}
    </>
  );
}
