import { CatalogEntryDetailPanel } from "./panels/CatalogEntryDetailPanel";
import { ItemDetailPanel } from "./panels/ItemDetailPanel";
import type { StockOverviewRow } from "./stockRows";
import type { Stock } from "./useStock";

export type OpenedStock = Pick<StockOverviewRow, "entityType" | "id">;

interface StockPanelProps {
  stock: Stock;
  opened: OpenedStock | undefined;
  onClose: () => void;
}

/** The panel of whatever was picked from a list. */
export function StockPanel({ stock, opened, onClose }: StockPanelProps) {
  if (!opened) return null;

  const product =
    opened.entityType === "product" ? stock.value?.products.find(({ id }) => id === opened.id) : undefined;

  if (product)
    return (
      <ItemDetailPanel
        key={product.id}
        product={product}
        onClose={onClose}
        onQuantityChange={stock.adjustQuantity}
        onProductUpdate={stock.updateProduct}
      />
    );

  const entry = opened.entityType === "item" ? stock.value?.entries.find(({ id }) => id === opened.id) : undefined;

  return entry ? (
    <CatalogEntryDetailPanel key={entry.id} entry={entry} onClose={onClose} onEntryUpdate={stock.updateEntry} />
  ) : null;
}
