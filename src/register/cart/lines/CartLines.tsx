import { memo } from "react";
import type { FormulaApplication } from "@/pricing/formulaEngine";
import { type CartLine, cartLineTotal } from "@/pricing/cartLine";
import { CartLineRow, type CartLineRowProps } from "./CartLineRow";
import { FormulaLinesFrame } from "./FormulaLinesFrame";
import { groupCartLinesByFormula } from "./groupCartLines";
import { useSteadyLines } from "./useSteadyLines";

export interface CartLinesProps extends Omit<CartLineRowProps, "item"> {
  items: readonly CartLine[];
  applications: readonly FormulaApplication[];
}

/** The cart's lines, those of one formula together. */
export const CartLines = memo(function CartLines({ items, applications, ...row }: CartLinesProps) {
  const steady = useSteadyLines(items, applications);
  const byId = new Map(items.map((item) => [item.cartId, item]));

  const rowOf = ({ cartId }: CartLine) => {
    const item = byId.get(cartId);
    return item && <CartLineRow key={cartId} item={item} {...row} />;
  };

  return groupCartLinesByFormula(steady.items, steady.applications, cartLineTotal).map((entry) =>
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
