import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { updateStockQuantity } from "@/back_office/shared/stock/products";
import type { StockRecord } from "@/back_office/shared/stock/records";
import { StockEditor } from "@/back_office/shared/stock/StockEditor";
import { tr } from "@/i18n";

interface ProductStockTabProps {
  productId: string | undefined;
  stock: AdminProduct["stock"];
  onStockUpdated?: ((productId: string, stock: StockRecord) => void) | undefined;
}

/** The stock of a product, written by itself. */
export function ProductStockTab({ productId, stock, onStockUpdated }: ProductStockTabProps) {
  if (!productId)
    return <p className="text-sm text-muted">{tr("Le stock sera disponible apres la creation de l'article.")}</p>;

  return (
    <StockEditor
      stock={stock}
      context="ProductStockTab:updateStockQuantity"
      save={async (changes) => {
        const { data } = await updateStockQuantity(productId, changes);
        onStockUpdated?.(productId, data);
        return data;
      }}
    >
      <p className="text-sm text-muted">
        {tr("Le mouvement de stock detaille (reassort, casse, inventaire) est gere depuis la page Stocks.")}
      </p>
    </StockEditor>
  );
}
