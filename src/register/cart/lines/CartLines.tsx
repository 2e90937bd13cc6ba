import { memo } from "react";
import type { FormulaApplication } from "@/pricing/formulaEngine";
import { type CartLine, cartLineTotal } from "@/pricing/cartLine";
import { CartLineRow, type CartLineRowProps } from "./CartLineRow";
import { FormulaLinesFrame } from "./FormulaLinesFrame";
import { groupCartLinesByFormula } from "./groupCartLines";

export interface CartLinesProps extends Omit<CartLineRowProps, "item"> {
  items: readonly CartLine[];
  applications: readonly FormulaApplication[];
}

/** The cart's lines, those of one formula together. */
export const CartLines = memo(function CartLines({ items, applications, ...row }: CartLinesProps) {
  const rowOf = (item: CartLine) => <CartLineRow key={item.cartId} item={item} {...row} />;

  return groupCartLinesByFormula(items, applications, cartLineTotal).map((entry) =>
    entry.kind === "item" ? (
      rowOf(entry.item)
    ) : (
      <FormulaLinesFrame
        key={`formula-${entry.formulaId}`}
        name={entry.name}
        count={entry.count}
        price={entry.price}
        regular={entry.regular}
      >
        {entry.items.map(rowOf)}
      </FormulaLinesFrame>
    ),
  );
});
