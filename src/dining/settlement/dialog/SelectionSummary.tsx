import { round2 } from "@/core/lib/money";
import { formatMoney, tr } from "@/i18n";
import type { LoyaltyRedeemChoice } from "@/tables/store/tableData";
import type { TableLine } from "@/tables/store/tableData";
import { cn, ds } from "@/ui/kit";
import { hasPricedOptions, OptionLines } from "./OptionLines";

export interface SelectionSummaryProps {
  selected: ReadonlyArray<{ line: TableLine; quantity: number }>;
  redeem: LoyaltyRedeemChoice | null;
  /** Off where a discount or a deal makes the dishes cost something else. */
  showPrices: boolean;
  tip: number;
}

/** What the guest being served pays for. It stands last: it grows with each dish, and would move the ways to pay. */
export function SelectionSummary({ selected, redeem, showPrices, tip }: SelectionSummaryProps) {
  return (
    <div className={cn(ds.surface.inset, "order-1 px-4 py-2.5 text-sm")}>
      <ul className="flex flex-col gap-1">
        {selected.map(({ line, quantity }) => (
          <li key={line.id} className="flex items-baseline gap-2">
            <span className="w-7 shrink-0 text-muted tabular-nums">{quantity}×</span>
            <span className="min-w-0 flex-1">
              {line.name}
              <OptionLines options={line.selectedOptions} showPrices={showPrices} />
            </span>
            {showPrices && <span className="tabular-nums">{formatMoney(round2(line.price * quantity))}</span>}
          </li>
        ))}
        {tip > 0 && (
          <li className="flex justify-between gap-2 font-semibold">
            <span>{tr("Pourboire")}</span>
            <span className="tabular-nums">{formatMoney(tip)}</span>
          </li>
        )}
        {redeem && (
          <li className="flex justify-between gap-2 text-success">
            <span>
              {tr("Fidélité")} ·{" "}
              {redeem.rewardName ? tr("{{p0}} offert", { p0: redeem.rewardName }) : `${redeem.points} ${tr("pts")}`}
            </span>
            <span className="tabular-nums">−{formatMoney(redeem.value)}</span>
          </li>
        )}
      </ul>
      {showPrices && selected.some(({ line }) => hasPricedOptions(line.selectedOptions)) && (
        <p className="mt-1 text-xs text-muted">{tr("Suppléments compris dans le prix")}</p>
      )}
    </div>
  );
}
