import { memo, useRef, useState } from "react";
import { useStore } from "zustand";
import { formatDiscountLabel } from "@/core/orders/discount";
import type { LineDiscount, SelectedOption } from "@/core/orders/order";
import { currencySymbol, tr } from "@/i18n";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { type CartLine, cartLineTotal } from "@/pricing/cartLine";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { LazyDialog } from "@/ui/dialogs";
import { cn } from "@/ui/kit";
import { catalogStore } from "../../catalog/catalogStore";
import { comboDishes } from "../../combos/comboSteps";
import { lineDiscountDialog } from "../../lazyParts";
import { CartItemCard } from "../CartItemCard";
import { CartStore } from "../CartStore";
import { cartLineViewModel } from "./cartLineViewModel";
import { EditOptions } from "./EditOptions";
import { holdLabel } from "./hold";
import { HoldMenu } from "./HoldMenu";
import { TWO_LINES, wordActionClass } from "./lineActionClass";
import { LINE_ICONS } from "./lineIcons";
import { LineNoteEditor } from "./LineNoteEditor";
import { LineQuantity } from "./LineQuantity";
import { addOneMore, takeOneLess } from "./oneMore";
import { useShownWhenChanged } from "./useShownWhenChanged";

export interface CartLineRowProps {
  item: CartLine;
  /** It has just been taken out: its place stays empty. */
  isGone: boolean;
  shortage: string | undefined;
  /** The line whose note is being written; one in the whole cart. */
  editingNoteId: string | null;
  setEditingNoteId: (cartId: string | null) => void;
  onEditItem?: (cartId: string, menuItemId: string, selectedOptions: SelectedOption[]) => void;
  canEditItemOptions?: (menuItemId: string, cartId: string) => boolean;
  onShowItemInfo?: (menuItemId: string) => void;
}

function discountLabel(discount: LineDiscount | undefined): string {
  if (!discount) return tr("Remise");

  return discount.type === "free"
    ? tr("Offert")
    : `${tr("Remise")} ${tr(formatDiscountLabel(discount, { currency: currencySymbol() }))}`;
}

/**
 * One line of the register's cart with everything that can be done to it. Drawn again only when its own line changes.
 */
export const CartLineRow = memo(function CartLineRow({
  item,
  isGone,
  shortage,
  editingNoteId,
  setEditingNoteId,
  onEditItem,
  canEditItemOptions,
  onShowItemInfo,
}: CartLineRowProps) {
  const { anyLine } = useLineDiscountRights();
  const showsOptions = useStore(deviceSettingsStore, (state) => state.displayOptions.cartOptions);
  /** Where the hold button stood when its menu was opened. */
  const [holdMenuAt, setHoldMenuAt] = useState<DOMRect | null>(null);
  const [isDiscountOpen, setDiscountOpen] = useState(false);

  const card = useRef<HTMLElement>(null);
  const { cartId, menuItemId, name, quantity, note, isHeld } = item;
  // It is not in the line that is charged where a formula is worth more, and can be taken back all the same.
  const lineDiscount = useStore(CartStore, ({ items }) => items.find((line) => line.cartId === cartId)?.lineDiscount);
  useShownWhenChanged(card, quantity);

  const { setItemHold, setItemNote, setLineDiscount } = CartStore.getState();
  const { isCombo, isCustom, canEditOptions, fallbackInitial, optionsLabel } = cartLineViewModel(item, {
    hasEditHandler: onEditItem !== undefined,
    hasEditableOptions: canEditItemOptions?.(menuItemId, cartId) ?? true,
  });
  const dishes = useStore(catalogStore, ({ combos }) => (isCombo ? comboDishes(item, combos).join(", ") : ""));
  const edit =
    canEditOptions && onEditItem ? () => onEditItem(cartId, menuItemId, item.selectedOptions ?? []) : undefined;
  const isWritingNote = editingNoteId === cartId;

  const editBadge = edit && (
    <div className="flex items-center gap-1.5">
      {optionsLabel && showsOptions && <span className="min-w-0">{optionsLabel}</span>}
      <EditOptions onEdit={edit} />
    </div>
  );

  const extraActions = (
    <>
      <div className="flex items-center gap-1.5 max-md:gap-3">
        <button
          type="button"
          title={note ?? tr("Ajouter une note")}
          aria-label={note ? `${tr("Note")} : ${note}` : tr("Ajouter une note")}
          aria-expanded={isWritingNote}
          onClick={() => setEditingNoteId(isWritingNote ? null : cartId)}
          data-line-icon={LINE_ICONS.note}
          className={wordActionClass(Boolean(note))}
        />
        <button
          type="button"
          title={isHeld ? tr("Envoyer maintenant") : tr("Envoyer plus tard")}
          aria-pressed={Boolean(isHeld)}
          onClick={(event) =>
            isHeld ? setItemHold(cartId, false) : setHoldMenuAt(event.currentTarget.getBoundingClientRect())
          }
          data-line-icon={LINE_ICONS.clock}
          className={wordActionClass(Boolean(isHeld))}
        >
          {holdLabel(isHeld, item.holdDelayMinutes)}
        </button>
        {(anyLine || lineDiscount) && (
          <button
            type="button"
            title={tr("Remise sur cet article")}
            data-line-icon={lineDiscount ? undefined : LINE_ICONS.percent}
            onClick={() => setDiscountOpen(true)}
            className={cn(wordActionClass(lineDiscount !== undefined), lineDiscount && TWO_LINES)}
          >
            {discountLabel(lineDiscount)}
          </button>
        )}
      </div>
      {note && !isWritingNote && <p className="w-full text-sm break-words text-action-text">{note}</p>}
      {isWritingNote && (
        <LineNoteEditor
          note={note ?? ""}
          onChange={(text) => setItemNote(cartId, text)}
          onClose={() => setEditingNoteId(null)}
        />
      )}
      {holdMenuAt && (
        <HoldMenu
          button={holdMenuAt}
          onHold={(delay) => {
            setItemHold(cartId, true, delay);
            setHoldMenuAt(null);
          }}
          onClose={() => setHoldMenuAt(null)}
        />
      )}
      {isDiscountOpen && (
        <LazyDialog
          component={lineDiscountDialog}
          title={tr("Remise sur l’article")}
          onClose={() => setDiscountOpen(false)}
          props={{
            itemName: name,
            options: item.selectedOptions,
            note,
            unitPrice: item.price,
            quantity,
            current: lineDiscount,
            onApply: (discount) => {
              setLineDiscount(cartId, discount);
              setDiscountOpen(false);
            },
          }}
        />
      )}
    </>
  );

  return (
    <CartItemCard
      ref={card}
      name={name}
      image={item.image}
      isCombo={isCombo}
      isCustom={isCustom}
      shortage={shortage}
      addedByCustomer={item.addedBy === "customer"}
      fallbackInitial={fallbackInitial}
      optionsLabel={dishes || optionsLabel}
      onShowInfo={onShowItemInfo && !isCombo && !isCustom ? () => onShowItemInfo(menuItemId) : undefined}
      editBadge={editBadge}
      lineTotal={cartLineTotal(item)}
      quantityControls={
        <LineQuantity
          quantity={quantity}
          labels={[tr("Retirer {{p0}}", { p0: name }), tr("Un de moins"), tr("Un de plus")]}
          onLess={() => takeOneLess(cartId)}
          onMore={() => addOneMore(cartId)}
        />
      }
      extraActions={extraActions}
      onClick={edit}
      // Contained, the other lines keep their layout and their painting when one changes.
      className={cn("[contain:layout_paint_style]", isGone && "invisible")}
    />
  );
});
