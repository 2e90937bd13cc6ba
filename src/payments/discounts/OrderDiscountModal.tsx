import { useState } from "react";
import type { LineDiscount, OrderDiscount } from "@/core/orders/order";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { POSButton, SegmentButton, SegmentedControl } from "@/ui/kit";
import { type DiscountType, entryOf, readEntry } from "./discountEntry";
import { DiscountEntryFields } from "./DiscountEntryFields";
import type { DiscountItem, ItemSelection } from "./discountItems";
import { ItemsDiscountPanel } from "./ItemsDiscountPanel";
import { useLineDiscountRights } from "./useLineDiscountRights";

/** Its words are long in every language: on a phone they take two lines. */
const scopeButton = "h-12 min-w-0 flex-1 shrink px-2 leading-tight whitespace-normal";

export interface OrderDiscountModalProps {
  current?: OrderDiscount | null;
  /** The most that an amount may take off. */
  total: number;
  onApply: (discount: OrderDiscount | null) => void;
  onClose: () => void;
  /** With `onApplyItems`: single items may be discounted instead of the whole. */
  items?: readonly DiscountItem[];
  itemsBusy?: boolean;
  onApplyItems?: (selection: ItemSelection, discount: LineDiscount | null) => void;
  title?: string;
  wholeLabel?: string;
}

const PRESETS = [5, 10, 15, 20, 50];
const TYPES: readonly DiscountType[] = ["percent", "amount"];

export function OrderDiscountModal(props: OrderDiscountModalProps) {
  const {
    current,
    total,
    onApply,
    onClose,
    items = [],
    itemsBusy = false,
    onApplyItems,
    title = tr("Remise sur la table"),
    wholeLabel = tr("Toute la table"),
  } = props;
  const { discount: canDiscount, offer, anyLine } = useLineDiscountRights();
  const hasItems = anyLine && items.length > 0 && onApplyItems !== undefined;
  // Who may only give items away has nothing to choose for the whole order, but may still take its discount off.
  const hasWhole = canDiscount || Boolean(current) || !hasItems;
  const [scope, setScope] = useState<"whole" | "items">(canDiscount ? "whole" : "items");
  const [entry, setEntry] = useState(() => entryOf(current, TYPES));

  const isWhole = !hasItems || (hasWhole && scope === "whole");
  const typed = canDiscount ? readEntry(entry, total, { offer }) : null;
  const discount: OrderDiscount | null =
    typed && typed.type !== "free" ? { type: typed.type, value: typed.value } : null;

  return (
    <ModalShell
      title={title}
      onClose={onClose}
      maxWidth="max-w-lg"
      footer={
        isWhole && (
          <div className="flex gap-2">
            {current && (
              <POSButton variant="secondary" onClick={() => onApply(null)} className="text-error">
                {tr("Retirer")}
              </POSButton>
            )}
            <POSButton
              variant="action"
              disabled={!discount}
              onClick={() => discount && onApply(discount)}
              className="flex-1"
            >
              {tr("Appliquer")}
            </POSButton>
          </div>
        )
      }
    >
      <div className="flex flex-col gap-4">
        {hasItems && hasWhole && (
          <SegmentedControl role="group" aria-label={tr("Portée de la remise")}>
            <SegmentButton active={isWhole} onClick={() => setScope("whole")} className={scopeButton}>
              {wholeLabel}
            </SegmentButton>
            <SegmentButton active={!isWhole} onClick={() => setScope("items")} className={scopeButton}>
              {tr("Certains articles")}
            </SegmentButton>
          </SegmentedControl>
        )}
        {isWhole ? (
          <DiscountEntryFields
            entry={entry}
            onChange={setEntry}
            types={canDiscount ? TYPES : []}
            presets={PRESETS}
            percentPlaceholder="10"
            focusOnOpening
          />
        ) : (
          onApplyItems && <ItemsDiscountPanel items={items} busy={itemsBusy} onApply={onApplyItems} />
        )}
      </div>
    </ModalShell>
  );
}
