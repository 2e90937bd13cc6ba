import { fetchCatalogMovements } from "@/back_office/shared/catalogue/optionCatalog";
import type { MovementPage, MovementQuery } from "@/back_office/shared/stock/movementPages";
import { fetchStockMovements } from "@/back_office/shared/stock/movements";
import { sortMovementsNewestFirst, type StockMovement } from "@/back_office/shared/stock/records";
import type { StockSubTab } from "../stockPlace";

/** A movement of a product or of a shared option. */
export interface MovementRow extends Pick<
  StockMovement,
  "id" | "type" | "quantity" | "reason" | "createdAt" | "createdBy"
> {
  entityType: "product" | "item";
  name: string;
}

/** The latest movements of each kind in the list of both. */
export const MERGED_LIMIT = 100;
export const PAGE_SIZE = 30;

const products = async (query: MovementQuery): Promise<MovementPage<MovementRow>> => {
  const page = await fetchStockMovements(query);

  return {
    ...page,
    data: page.data.map((movement) => ({ ...movement, entityType: "product" as const, name: movement.productName })),
  };
};

const items = async (query: MovementQuery): Promise<MovementPage<MovementRow>> => {
  const page = await fetchCatalogMovements(query);

  return {
    ...page,
    data: page.data.map((movement) => ({ ...movement, entityType: "item" as const, name: movement.itemName })),
  };
};

async function both(query: MovementQuery): Promise<MovementPage<MovementRow>> {
  const latest = { ...query, page: 1, limit: MERGED_LIMIT };
  const [ofProducts, ofItems] = await Promise.all([products(latest), items(latest)]);
  const data = sortMovementsNewestFirst([...ofProducts.data, ...ofItems.data]);
  return { data, total: data.length, page: 1, totalPages: 1 };
}

export const readMovements = (subTab: StockSubTab, query: MovementQuery): Promise<MovementPage<MovementRow>> =>
  ({ all: both, articles: products, items })[subTab]({ ...query, limit: PAGE_SIZE });
