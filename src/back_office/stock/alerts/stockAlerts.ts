import type { OptionCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import type { StockProduct } from "@/back_office/shared/stock/records";
import { tr } from "@/i18n";
import { byName, reorderAmount, RESTOCKED_TO } from "../stockRows";
import type { StockLists } from "../useStock";

/** What alerts are made of. Options are not reordered by themselves. */
export interface StockAlertSource
  extends
    Pick<StockProduct, "id" | "name" | "quantity" | "lowStockThreshold">,
    Partial<Pick<StockProduct, "autoReorder" | "reorderQuantity" | "supplierName">> {}

export interface StockAlertRow {
  entityType: "product" | "item";
  id: string;
  name: string;
  kind: "out" | "low" | "reorder";
  quantity: number;
  lowStockThreshold: number;
  detail: string;
  suggestedQuantity: number;
}

const ALERT_KIND_ORDER = { out: 0, low: 1, reorder: 2 } as const;

const itemSource = ({ id, name, stock, lowStockThreshold }: OptionCatalogEntry): StockAlertSource => ({
  id,
  name,
  quantity: stock,
  lowStockThreshold: lowStockThreshold ?? 0,
});

function alertsOf(entityType: StockAlertRow["entityType"], source: StockAlertSource): StockAlertRow[] {
  const { id, name, quantity, lowStockThreshold, autoReorder, supplierName } = source;
  if (quantity === null) return [];

  const isOut = quantity <= 0;
  if (!isOut && quantity > lowStockThreshold) return [];

  const common = { entityType, id, name, quantity, lowStockThreshold };
  const left =
    quantity > 1
      ? tr("{{p0}} restants (seuil {{p1}})", { p0: quantity, p1: lowStockThreshold })
      : tr("{{p0}} restant (seuil {{p1}})", { p0: quantity, p1: lowStockThreshold });
  const state: StockAlertRow = isOut
    ? { ...common, kind: "out", detail: tr("En rupture"), suggestedQuantity: RESTOCKED_TO }
    : { ...common, kind: "low", detail: left, suggestedQuantity: lowStockThreshold * 2 };

  if (!autoReorder || quantity > lowStockThreshold) return [state];

  const detail = `${tr("Fournisseur :")} ${supplierName || tr("non renseigne")}`;
  return [state, { ...common, kind: "reorder", detail, suggestedQuantity: reorderAmount(source) }];
}

/** Everything that somebody should do something about, the most urgent first. */
export const deriveStockAlerts = (
  products: readonly StockAlertSource[],
  items: readonly StockAlertSource[],
): StockAlertRow[] =>
  [
    ...products.flatMap((source) => alertsOf("product", source)),
    ...items.flatMap((source) => alertsOf("item", source)),
  ].sort((a, b) => ALERT_KIND_ORDER[a.kind] - ALERT_KIND_ORDER[b.kind] || byName(a, b));

export const alertsIn = ({ products, entries }: Pick<StockLists, "products" | "entries">): StockAlertRow[] =>
  deriveStockAlerts(products, entries.map(itemSource));

/** What has run out or will soon. Orders to place are advice. */
export const countOpenAlerts = (rows: readonly StockAlertRow[]): number =>
  rows.filter(({ kind }) => kind !== "reorder").length;

/** How many to bring in. Only an order names them itself: what runs low or has run out names the count to reach. */
export const missingCount = ({ kind, quantity, suggestedQuantity }: StockAlertRow): number =>
  kind === "reorder" ? suggestedQuantity : suggestedQuantity - quantity;
