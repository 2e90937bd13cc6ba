import type { Product } from "@/core/menu/menu";

export interface ProductTileProps {
  item: Product;
  onAdd: (product: Product) => void;
  onShowInfo?: (product: Product) => void;
  /** A text tile, without a picture. */
  compact: boolean;
  titleSize?: number;
}

export function ProductTile({ item }: ProductTileProps) {
  return <div>{item.name}</div>;
}
