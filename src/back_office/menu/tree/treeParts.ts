import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import type { PriceDrafts } from "../../shared/prices/usePriceDrafts";
import type { TreeVariant } from "./categoryTree";
import type { TreeItem } from "./treeDrag";

/** What people can do from a row. The same functions on every drawing. */
export interface TreeActions
  extends Record<string, (...values: never[]) => unknown>, Pick<PriceDrafts, "start" | "set" | "cancel"> {
  openCategory: (category: AdminCategory) => void;
  deleteCategory: (category: AdminCategory) => void;
  addSubcategory: (parentId: string) => void;
  openProduct: (product: AdminProduct) => void;
  addProduct: (categoryId: string) => void;
  askMove: (product: AdminProduct) => void;
  select: (productId: string) => void;
  selectAll: (productIds: string[]) => void;
  toggleExpanded: (id: string) => void;
}

/** What every row is drawn by. */
export interface TreeView {
  variant: TreeVariant;
  actions: TreeActions;
  isOrganizing: boolean;
  selectedIds: ReadonlySet<string>;
  priceText: (productId: string) => string | undefined;
  /** Cards and subcategories that show what is in them. */
  expanded: ReadonlySet<string>;
  activeDrag: TreeItem | undefined;
  /** Where the dragged product comes from. */
  draggedFromId: string | undefined;
  hoverCategoryId: string | undefined;
}
