import { useState } from "react";
import { round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { DishDetails } from "@/ui/dishes/DishDetails";
import { POSButton } from "@/ui/kit";
import { entryOf, offeredTypes, readEntry } from "./discountEntry";
import { DiscountEntryFields } from "./DiscountEntryFields";
import { QuantityStepper } from "./QuantityStepper";
import { useLineDiscountRights } from "./useLineDiscountRights";

export interface LineDiscountModalProps {
  itemName: string;
  options?: readonly SelectedOption[] | undefined;
  note?: string | undefined;
  /** The unit price that the discount applies to. */
  unitPrice: number;
  quantity: number;
  current?: LineDiscount | null;
  /** The caller is applying: no second answer. */
  busy?: boolean;
  /** Offers the choice of how many units the discount covers. */
  partial?: boolean;
  /** What one of so many costs with the discount, and the line with them, where a part of it has another price. */
  pricesWith?: (discount: LineDiscount | null, units: number) => { price: number; total: number };
  /** `null` takes the present discount away. The quantity comes only when it is below the line's. */
  onApply: (discount: LineDiscount | null, quantity?: number) => void;
  onClose: () => void;
}

const PRESETS = [10, 20, 30, 50];

export function LineDiscountModal({
  itemName,
  options,
  note,
  unitPrice,
  quantity,
  current,
  busy = false,
  partial = false,
  pricesWith = (discount, units) => {
    const price = applyDiscount(unitPrice, discount);
    return { price, total: round2(price * units + unitPrice * (quantity - units)) };
  },
  onApply,
  onClose,
}: LineDiscountModalProps) {
  const rights = useLineDiscountRights();
  const types = offeredTypes(["percent", "amount", "free"], rights);
  const [entry, setEntry] = useState(() => entryOf(current, types));
  const [chosenUnits, setUnits] = useState(quantity);
  // The line may lose units to a payment or another till while the dialog is open.
  const units = Math.min(chosenUnits, quantity);

  const typed = readEntry(entry, unitPrice, rights);
  const discount = typed && types.includes(typed.type) ? typed : null;
  const { price, total } = pricesWith(discount, units);

  const apply = () => {
    if (!discount) return;
    if (partial && units < quantity) onApply(discount, units);
    else onApply(discount);
  };

  return (
    <ModalShell
      title={tr("Remise sur l’article")}
      onClose={onClose}
      maxWidth="max-w-md"
      footer={
        <div className="flex gap-2">
          {current && (
            <POSButton variant="secondary" disabled={busy} onClick={() => onApply(null)} className="text-error">
              {tr("Retirer")}
            </POSButton>
          )}
          <POSButton variant="action" disabled={!discount || busy} onClick={apply} className="flex-1">
            {tr("Appliquer")}
          </POSButton>
        </div>
      }
    >
      <div className="flex flex-col gap-4">
        <div>
          <p className="text-muted">{`${quantity > 1 ? `${quantity}× ` : ""}${itemName} · ${formatMoney(unitPrice)}`}</p>
          <DishDetails options={options} note={note} />
        </div>
        <DiscountEntryFields
          entry={entry}
          onChange={setEntry}
          types={types}
          presets={PRESETS}
          isPerItem
          focusOnOpening
        />
        {partial && quantity > 1 && (
          <div className="flex items-center justify-between gap-3">
            <span className="font-semibold">{tr("Sur combien d’articles ?")}</span>
            <QuantityStepper
              value={units}
              max={quantity}
              onChange={setUnits}
              lessLabel={tr("Un de moins")}
              moreLabel={tr("Un de plus")}
            />
          </div>
        )}
        <p aria-live="polite" className="rounded-md bg-surface-2 px-4 py-3 text-lg font-semibold tabular-nums">
          {tr("Nouveau prix : {{p0}}", { p0: formatMoney(price) })}
          {quantity > 1 && ` · ${tr("ligne")} ${formatMoney(total)}`}
        </p>
      </div>
    </ModalShell>
  );
}
