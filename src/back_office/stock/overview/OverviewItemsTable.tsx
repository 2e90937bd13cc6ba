import { useMemo, useState } from "react";
import { updateCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { type SortState, sortedBy } from "@/back_office/shared/SortableColumnHeader";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr, trPlural } from "@/i18n";
import { AdminEmptyState, AdminToolbar } from "@/ui/kit";
import { CountField } from "../panels/CountField";
import {
  filterStockRows,
  itemRow,
  sortStockItems,
  type StatusFilter,
  type StockOverviewRow,
  type StockSortKey,
  summarizeStock,
} from "../stockRows";
import type { OverviewViewProps } from "./overviewView";
import { StatusFilters } from "./StatusFilters";
import { StockSummaryCards } from "./StockSummary";
import { StockTable } from "./StockTable";

/** The count of an option, typed in its row. Emptied, nobody counts it any more. */
function TypedCount({ row, onSave }: { row: StockOverviewRow; onSave: (stock: number | null) => Promise<unknown> }) {
  const [isTyping, setTyping] = useState(false);
  if (row.quantity === null) return "—";

  if (!isTyping) {
    return (
      <button
        type="button"
        title={tr("Cliquer pour editer")}
        onClick={() => setTyping(true)}
        className="focus-halo relative z-1 min-h-11 min-w-14 rounded-md border border-border px-2 can-hover:bg-surface-2"
      >
        {row.quantity}
      </button>
    );
  }

  return (
    <CountField
      value={row.quantity}
      isOptional
      autoFocus
      aria-label={`${tr("Quantite")} ${row.name}`}
      onCommit={onSave}
      onEnd={() => setTyping(false)}
      className="relative z-1 w-full text-end"
    />
  );
}

/** The options that several groups share. */
export function OverviewItemsTable({ stock, lists, search, opened, onOpen, scroller }: OverviewViewProps) {
  const [status, setStatus] = useState<StatusFilter>("all");
  const [sort, setSort] = useState<SortState<StockSortKey>>({ key: "name", direction: "asc" });
  const rows = useMemo(() => lists.entries.map((entry) => itemRow(entry)), [lists.entries]);
  const shown = useMemo(
    () => sortStockItems(filterStockRows(rows, search, status), sort),
    [rows, search, status, sort],
  );

  const save = async (id: string, count: number | null) => {
    try {
      stock.updateEntry(id, await updateCatalogEntry(id, { stock: count }));
      toast(tr("Stock mis a jour"), "success");
    } catch (error) {
      reportError("StockOverview:itemStock", error);
      toast(tr("Erreur"), "error");
    }
  };

  return (
    <>
      <StockSummaryCards
        caption={trPlural(
          rows.length,
          "{{n}} élément (options / suppléments)",
          "{{n}} éléments (options / suppléments)",
        )}
        summary={summarizeStock(rows)}
        status={status}
        onFilter={setStatus}
      />
      <AdminToolbar className="max-sm:hidden">
        <StatusFilters status={status} onChange={setStatus} />
      </AdminToolbar>
      {shown.length === 0 ? (
        <AdminEmptyState
          title={tr("Aucun item trouve")}
          description={tr("Les options/supplements crees depuis le catalogue Menu apparaissent ici.")}
        />
      ) : (
        <StockTable
          rows={shown}
          scroller={scroller}
          nameLabel={tr("Item")}
          sort={sort}
          onSort={(key) => setSort(sortedBy(key, sort))}
          opened={opened}
          onOpen={onOpen}
          count={(row) => <TypedCount row={row} onSave={(count) => save(row.id, count)} />}
        />
      )}
    </>
  );
}
