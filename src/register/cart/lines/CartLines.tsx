import { memo, useRef } from "react";
import { round2 } from "@/core/lib/money";
import { type CartLine, cartLineTotal } from "@/pricing/cartLine";
import type { FormulaApplication } from "@/pricing/formulaEngine";
import { shortageIn } from "../../catalog/shortages";
import { useShortages } from "../useShortages";
import { CartLineRow, type CartLineRowProps } from "./CartLineRow";
import { FormulaLinesFrame } from "./FormulaLinesFrame";
import { type CartLineEntry, groupCartLinesByFormula } from "./groupCartLines";
import { useSteadyLines } from "./useSteadyLines";

export interface CartLinesProps extends Omit<CartLineRowProps, "item" | "isGone" | "shortage"> {
  items: readonly CartLine[];
  applications: readonly FormulaApplication[];
}

type FormulaEntry = Extract<CartLineEntry<CartLine>, { kind: "formula" }>;

/** The cart's lines, those of one formula together. */
export const CartLines = memo(function CartLines({ items, applications, ...row }: CartLinesProps) {
  const lines = useRef<HTMLDivElement>(null);
  const steady = useSteadyLines(items, applications, lines);
  const byId = new Map(items.map((item) => [item.cartId, item]));
  const arranged = groupCartLinesByFormula([...steady.places.keys()], steady.applications, cartLineTotal);
  const shortages = useShortages();
  const idAt = (place: CartLine) => steady.places.get(place) ?? place.cartId;

  const rowOf = (place: CartLine) => {
    const item = byId.get(idAt(place));
    const shortage = item && shortageIn(item, shortages);
    return <CartLineRow key={idAt(place)} item={item ?? place} isGone={!item} shortage={shortage} {...row} />;
  };

  /** The lines stay where they are for a moment, and their frame says already what they cost. */
  const frameOf = ({ formulaId, items: framed }: FormulaEntry) => {
    const left = framed.flatMap((place) => byId.get(idAt(place)) ?? []);
    const regular = round2(left.reduce((sum, line) => sum + cartLineTotal(line), 0));
    const current = groupCartLinesByFormula(items, applications, cartLineTotal);
    const now = current.find((entry) => entry.kind === "formula" && entry.formulaId === formulaId);

    return now?.kind === "formula" && now.items.length === left.length && now.items.every((line) => left.includes(line))
      ? { count: now.count, price: now.price, regular, isGone: false }
      : { count: 1, price: regular, regular, isGone: left.length === 0 };
  };

  return (
    <div ref={lines}>
      {arranged.map((entry) =>
        entry.kind === "item" ? (
          rowOf(entry.item)
        ) : (
          <FormulaLinesFrame key={`formula-${entry.formulaId}`} name={entry.name} {...frameOf(entry)}>
            {entry.items.map(rowOf)}
          </FormulaLinesFrame>
        ),
      )}
    </div>
  );
});
