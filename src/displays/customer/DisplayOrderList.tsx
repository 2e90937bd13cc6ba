/*
 * Lists the lines of the order and keeps removed ones on screen for a moment so that they can fold
 * away. DisplayOrderList merges the current items with the earlier ones that useLeaving returns,
 * and each resulting row is drawn by DisplayOrderRow. The cartId ties it together: it tells which
 * lines are gone, which one is highlighted and which element React keeps.
 */
import { useEffect, useRef } from "react";
import { round2 } from "@/core/lib/money";
import { formatMoney, tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { DisplayImage } from "./DisplayImage";
import type { CustomerDisplayItem } from "./displayState";
import { useLeaving } from "./useLeaving";

const FOLD_MS = 200;

/**
 * The plural starts above one, as French has it: "0 article", "1 article", "2 articles".
 */
export const articleCountLabel = (count: number): string =>
  tr("{{p0}} article{{p1}}", { p0: count, p1: count > 1 ? "s" : "" });

interface Row {
  item: CustomerDisplayItem;
  isLeaving: boolean;
}

/** The lines with those that have just gone, each still in its place. */
function withLeavingRows(items: readonly CustomerDisplayItem[], before: readonly CustomerDisplayItem[] = []): Row[] {
  const rows: Row[] = items.map((item) => ({ item, isLeaving: false }));
  // Compared by cartId, so a line whose quantity changed is still present and shows its new data.
  const present = new Set(items.map(({ cartId }) => cartId));
  before.forEach((item, index) => {
    // Going through the old list in ascending order makes each old index fit. With A, B, C before
    // and only C left, A goes in at 0 and B at 1, which gives A, B, C again. An index past the end
    // appends.
    if (!present.has(item.cartId)) rows.splice(index, 0, { item, isLeaving: true });
  });
  return rows;
}

interface DisplayOrderRowProps extends Row {
  isHighlighted: boolean;
}

function DisplayOrderRow({ item, isLeaving, isHighlighted }: DisplayOrderRowProps) {
  // The prices are per unit: the row multiplies by the quantity and then rounds, so 3 at 1.10
  // gives 3.30 and not 3.3000000000000003. Without a fullPrice, no struck-out amount appears.
  const { name, quantity, price, fullPrice, optionsLabel, image } = item;
  const row = useRef<HTMLLIElement>(null);
  // Depending on quantity as well scrolls back to a line that is already highlighted when more of
  // it is added. "nearest" leaves the list still if the row is in full view.
  useEffect(() => {
    if (isHighlighted) row.current?.scrollIntoView({ block: "nearest", behavior: "smooth" });
  }, [isHighlighted, quantity]);

  // The leaving attributes become undefined, not false, because React would write "false" into
  // them and a selector on the mere presence of data-leaving would match.
  return (
    <li
      ref={row}
      data-leaving={isLeaving || undefined}
      aria-hidden={isLeaving || undefined}
      className="display-row scroll-my-4"
    >
      <div className="min-h-0 overflow-hidden">
        <div
          className={cn(
            "mb-2.5 flex items-center gap-5 rounded-lg border p-3 pe-6 transition-colors duration-300",
            isHighlighted ? "border-action-text/40 bg-action/10" : "border-border bg-surface",
          )}
        >
          <DisplayImage src={image} name={name} className="size-18 rounded-md bg-surface-2 text-3xl text-muted" />
          <div className="min-w-0 flex-1">
            <p className="line-clamp-2 font-display text-2xl leading-tight font-semibold">
              {/* A space, not a margin: right to left, the margin would stand on the other side of a French text. */}
              <span className="font-bold text-action-text tabular-nums">{`${quantity}\u00a0×\u2002`}</span>
              {name}
            </p>
            {optionsLabel && <p className="mt-0.5 line-clamp-2 text-lg leading-snug text-muted">{optionsLabel}</p>}
          </div>
          <p className="shrink-0 text-end tabular-nums">
            {fullPrice !== undefined && (
              <s className="block text-lg text-muted">{formatMoney(round2(fullPrice * quantity))}</s>
            )}
            <span className="font-display text-3xl font-bold">{formatMoney(round2(price * quantity))}</span>
          </p>
        </div>
      </div>
    </li>
  );
}

interface DisplayOrderListProps {
  items: readonly CustomerDisplayItem[];
  highlightedId: string | undefined;
}

export function DisplayOrderList({ items, highlightedId }: DisplayOrderListProps) {
  const rows = withLeavingRows(items, useLeaving(items, FOLD_MS));
  // Counts from items, not rows, so a line that is folding away no longer adds to the total.
  // Quantities of 2 and 1 give 3 articles.
  const count = items.reduce((sum, { quantity }) => sum + quantity, 0);

  // Because the key is the cartId, a line that starts to leave keeps its element and can animate
  // from its present state.
  return (
    <section className="flex min-h-0 flex-1 flex-col px-6 pt-5">
      <h1 className="flex shrink-0 items-baseline gap-4 pb-1 font-display text-4xl font-bold">
        {tr("Votre commande")}
        <span className="font-sans text-xl font-medium text-muted">{articleCountLabel(count)}</span>
      </h1>
      <ul className="display-edges scrollbar-none min-h-0 flex-1 overflow-y-auto overscroll-contain py-3">
        {rows.map(({ item, isLeaving }) => (
          <DisplayOrderRow
            key={item.cartId}
            item={item}
            isLeaving={isLeaving}
            isHighlighted={!isLeaving && item.cartId === highlightedId}
          />
        ))}
      </ul>
    </section>
  );
}
