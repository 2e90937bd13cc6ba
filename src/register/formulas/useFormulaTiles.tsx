import type { ReactNode } from "react";
import type { MenuCategory, Product } from "@/core/menu/menu";

export interface FormulaTilesInput {
  /** What the screen sells, at the prices of its tiles: a product goes on as it stands here. */
  categories: readonly MenuCategory[];
  /** The open sub-category, else the open category. */
  categoryId: string | null;
  search: string;
  onAddItem: (product: Product) => void;
  /** While the options picker is open, the next product waits. */
  optionsOpen: boolean;
}

export interface FormulaTiles {
  tileCount: number;
  tiles: ReactNode;
  /** The composer, while a formula is open. */
  modal: ReactNode;
}

export function useFormulaTiles(_input: FormulaTilesInput): FormulaTiles {
  return { tileCount: 0, tiles: null, modal: null };
}
