import { LayoutList, Rows3, ScanBarcode, X } from "lucide-react";
import { useMemo, useState } from "react";
import { type SortState, sortedBy } from "@/back_office/shared/SortableColumnHeader";
import { backOnSale, lookupStockBarcode, OFF_SALE } from "@/back_office/shared/stock/products";
import { reportError } from "@/core/errors/reportError";
import { plural } from "@/core/lib/text";
import { toast } from "@/core/notify/notifStore";
import { tr, trPlural } from "@/i18n";
import { useBarcodeScanner } from "@/register/barcode/useBarcodeScanner";
import { AdminEmptyState, AdminToolbar, cn, ds, POSButton } from "@/ui/kit";
import {
  buildReorderSuggestions,
  filterStockRows,
  groupRowsByCategory,
  productRow,
  RESTOCKED_TO,
  sortStockProducts,
  type StatusFilter,
  type StockOverviewRow,
  type StockSortKey,
  summarizeStock,
} from "../stockRows";
import type { OverviewViewProps } from "./overviewView";
import { StatusFilters } from "./StatusFilters";
import { notice, StockAlertBanner, StockSummaryCards } from "./StockSummary";
import { StockTable, type TableEntry } from "./StockTable";
import { useBulkStock } from "./useBulkStock";

const grouped = (rows: readonly StockOverviewRow[]): TableEntry[] =>
  groupRowsByCategory(rows).flatMap(({ categoryName, rows: members }) => [
    { id: `category:${categoryName}`, heading: `${categoryName} (${members.length})` },
    ...members,
  ]);

/** The products: found by their barcode, grouped, and put right many at a time. */
export function OverviewProductsTable({ stock, lists, search, onSearch, opened, onOpen, scroller }: OverviewViewProps) {
  const [status, setStatus] = useState<StatusFilter>("all");
  const [sort, setSort] = useState<SortState<StockSortKey>>({ key: "name", direction: "asc" });
  const [isGrouped, setGrouped] = useState(false);
  const [barcode, setBarcode] = useState("");
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const select = (id: string, isChosen: boolean) =>
    setSelected((current) => new Set(isChosen ? [...current, id] : [...current].filter((other) => other !== id)));
  const bulk = useBulkStock(stock, (id) => select(id, false));
  const rows = useMemo(() => lists.products.map(productRow), [lists.products]);
  const shown = useMemo(
    () => sortStockProducts(filterStockRows(rows, search, status), sort),
    [rows, search, status, sort],
  );
  const summary = summarizeStock(rows);
  const suggestions = buildReorderSuggestions(lists.products);

  const find = async (code: string) => {
    setBarcode("");
    if (code.trim() === "") return;

    try {
      const { data } = await lookupStockBarcode(code.trim());
      if (!data) return toast(tr("Code-barres inconnu : {{p0}}", { p0: code.trim() }), "error");

      // The search or the filter may hide it.
      onSearch("");
      setStatus("all");
      onOpen(productRow(data));
    } catch (error) {
      reportError("StockOverview:barcode", error);
      toast(tr("Lecture du code-barres impossible"), "error");
    }
  };

  useBarcodeScanner((code) => void find(code));

  const putBack = (id: string) =>
    backOnSale(
      lists.products.find((product) => product.id === id),
      RESTOCKED_TO,
    );

  const groupLabel = isGrouped ? tr("Par categorie") : tr("Liste");

  return (
    <>
      <StockSummaryCards
        caption={tr("{{p0}} produit{{p1}} suivi{{p2}} en quantite", {
          p0: summary.tracked,
          p1: plural(summary.tracked),
          p2: plural(summary.tracked),
        })}
        summary={summary}
        status={status}
        onFilter={setStatus}
      />
      <AdminToolbar>
        <label className="relative min-w-44 flex-1">
          <ScanBarcode
            aria-hidden
            size={18}
            className="pointer-events-none absolute start-3 top-1/2 -translate-y-1/2 text-muted"
          />
          <input
            value={barcode}
            aria-label={tr("Code-barres...")}
            placeholder={tr("Code-barres...")}
            autoComplete="off"
            onChange={(event) => setBarcode(event.target.value)}
            onKeyDown={(event) => {
              if (event.key === "Enter") void find(barcode);
            }}
            className={cn(ds.form.surfaceInput, "ps-10")}
          />
        </label>
        <StatusFilters status={status} onChange={setStatus} className="max-sm:hidden" />
        <POSButton
          variant="secondary"
          size="sm"
          aria-pressed={isGrouped}
          aria-label={groupLabel}
          title={isGrouped ? tr("Vue liste") : tr("Grouper par categorie")}
          onClick={() => setGrouped(!isGrouped)}
        >
          {isGrouped ? <Rows3 aria-hidden size={18} /> : <LayoutList aria-hidden size={18} />}
          <span className="max-md:hidden">{groupLabel}</span>
        </POSButton>
      </AdminToolbar>
      <StockAlertBanner
        alerts={lists.alerts}
        onShow={summary.out + summary.low > 0 ? () => setStatus(summary.out > 0 ? "out" : "low") : undefined}
      />
      {suggestions.length > 0 && (
        // With many of them the table still begins on the first screen.
        <p className={cn(notice, "max-h-28 overflow-y-auto bg-info-solid/10 max-sm:px-2 max-sm:py-1.5 max-sm:text-xs")}>
          <strong>
            {trPlural(suggestions.length, "{{n}} suggestion de réassort", "{{n}} suggestions de réassort")}
          </strong>
          <span className="text-muted">
            {suggestions.map(({ product, suggestedQuantity }) => `${product.name} (+${suggestedQuantity})`).join(", ")}
          </span>
        </p>
      )}
      {selected.size > 0 && (
        <section
          aria-label={tr("Selection")}
          className={cn(notice, "sticky top-0 z-10 border border-border bg-surface shadow-raised")}
        >
          <p className="flex-1 font-semibold tabular-nums">
            {trPlural(selected.size, "{{n}} produit sélectionné", "{{n}} produits sélectionnés")}
          </p>
          <POSButton
            variant="secondary"
            size="sm"
            disabled={bulk.isBusy}
            onClick={() => void bulk.update([...selected], () => OFF_SALE)}
          >
            {tr("Mettre en rupture")}
          </POSButton>
          <POSButton
            variant="secondary"
            size="sm"
            disabled={bulk.isBusy}
            onClick={() => void bulk.update([...selected], putBack)}
          >
            {tr("Remettre en stock")}
          </POSButton>
          <button
            type="button"
            aria-label={tr("Vider la selection")}
            title={tr("Vider la selection")}
            onClick={() => setSelected(new Set())}
            className={ds.iconButton}
          >
            <X aria-hidden size={18} />
          </button>
        </section>
      )}
      {shown.length === 0 ? (
        <AdminEmptyState
          title={tr("Aucun produit trouve")}
          description={tr("Modifie la recherche ou le filtre actif.")}
        />
      ) : (
        <StockTable
          rows={isGrouped ? grouped(shown) : shown}
          scroller={scroller}
          nameLabel={tr("Produit")}
          sort={sort}
          onSort={(key) => setSort(sortedBy(key, sort))}
          opened={opened}
          onOpen={onOpen}
          hasRestocks
          lead={({ id, name, quantity }) =>
            quantity !== null && (
              <label className="flex size-11 items-center justify-center">
                <input
                  type="checkbox"
                  aria-label={`${selected.has(id) ? tr("Deselectionner") : tr("Selectionner")} ${name}`}
                  checked={selected.has(id)}
                  onChange={(event) => select(id, event.target.checked)}
                  className="size-5 accent-action"
                />
              </label>
            )
          }
        />
      )}
    </>
  );
}
