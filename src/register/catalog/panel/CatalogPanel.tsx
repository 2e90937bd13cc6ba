import type { ReactNode } from "react";
import type { MenuCategory, Product } from "@/core/menu/menu";
import type { CatalogSection } from "../catalogHelpers";

export interface CatalogPanelProps {
  topBanner?: ReactNode;
  search: string;
  onSearchChange: (search: string) => void;
  /** The tabs, in order. */
  categories: readonly MenuCategory[];
  activeCategoryId: string | null;
  onSelectCategory: (id: string) => void;
  activeSubCategoryId?: string | null;
  /** Without it there are no sub-category chips. */
  onSelectSubCategory?: (id: string | null) => void;
  isLoading: boolean;
  loadError?: boolean;
  onRetry?: () => void;
  hasResults: boolean;
  emptyMessage: string;
  emptyHint?: string;
  /** Tiles before the products; the grid must know how many there are. */
  extraTiles?: ReactNode;
  extraTileCount?: number;
  displayedItems: readonly Product[];
  /** Titled blocks under the main grid. */
  sections?: readonly CatalogSection[];
  onAddItem: (product: Product) => void;
  onShowItemInfo?: (product: Product) => void;
  voiceSearch?: boolean;
  /** Shows the "Article libre" button. */
  onFreeItem?: () => void;
}

export function CatalogPanel({ displayedItems }: CatalogPanelProps) {
  return <div>{displayedItems.length}</div>;
}
