import type { Product } from "@/core/menu/menu";

export interface ProductInfoModalProps {
  item: Pick<Product, "name" | "image" | "price" | "effectivePrice" | "description" | "allergens">;
  onClose: () => void;
}

export function ProductInfoModal({ item }: ProductInfoModalProps) {
  return <div>{item.name}</div>;
}
