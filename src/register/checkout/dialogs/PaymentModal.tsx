import { LoaderCircle, Percent, Users } from "lucide-react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { CustomerPicker } from "@/customers/picker/CustomerPicker";
import { formatMoney, tr } from "@/i18n";
import { useLineDiscountRights } from "@/payments/discounts/useLineDiscountRights";
import { SplitItemsSection } from "@/payments/split/SplitItemsSection";
import { type CartLine, cartLineTotal } from "@/pricing/cartLine";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { useCustomerGroups } from "@/register/customer/useCustomerGroups";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { isPaymentOffered } from "@/settings/device/tillPreferences";
import { DialogFrame } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { MessagesAbout } from "@/ui/toasts";
import { guardedNavigate } from "@/ui/unsaved";
import { type CartPanelRequest, cartPanelRequestStore } from "../../cart/cartPanelRequestStore";
import { CartStore, useCartTotals } from "../../cart/CartStore";
import { DiscountNote } from "../../cart/panel/DiscountNote";
import { useShortages } from "../../cart/useShortages";
import { shortageText } from "../../catalog/shortages";
import type { PaymentChoice } from "../handlePaymentChoice";
import { DisplayFlowBanner } from "./DisplayFlowBanner";
import { PaymentMethods } from "./PaymentMethods";
import { TipRow } from "./TipRow";

export interface PaymentModalProps {
  cartItems: readonly CartLine[];
  /** What is due: tip and delivery included, the credit note taken off. */
  cartTotal: number;
  /** What was paid in advance beyond it. */
  toReturn: number;
  tip: number;
  isProcessing: boolean;
  integratedCardReady: boolean;
  integratedCardLabel: string;
  onTipChange: (tip: number) => void;
  onPaymentChoice: (method: PaymentChoice) => void;
  onPayLater?: () => void;
  onSplitFromItem?: (cartId: string) => void;
  onCancel: () => void;
}

const useEditedId = () => useStore(editingOrderStore, ({ editingOrder }) => editingOrder?.id);
/** An order under edit keeps its customer and group. */
const useIsEditing = () => useEditedId() !== undefined;

const unitsOf = (lines: readonly CartLine[]) => lines.reduce((sum, { quantity }) => sum + quantity, 0);

/** Discount and customer group: the cart panel under this dialog has the pickers. */
function PriceButtons({ onLeave }: { onLeave: () => void }) {
  const discount = useStore(CartStore, (state) => state.discount);
  const group = useStore(CartStore, (state) => state.customerGroup);
  const rights = useLineDiscountRights();
  const isEditing = useIsEditing();
  const hasGroups = useCustomerGroups()?.some(({ active }) => active) || group !== null;
  const mayDiscount = rights.discount || discount !== null;
  if (!mayDiscount && !hasGroups) return null;

  const open = (kind: CartPanelRequest) => () =>
    guardedNavigate(() => {
      onLeave();
      cartPanelRequestStore.getState().request(kind);
    });

  const value = discount && (discount.type === "percent" ? `${discount.value} %` : formatMoney(discount.value));

  return (
    <div className="flex gap-2">
      {mayDiscount && (
        <POSButton variant="secondary" size="sm" onClick={open("discount")} className="min-w-0 flex-1">
          <Percent aria-hidden size={18} className="shrink-0" />
          <span className="truncate">{value ? tr("Remise {{p0}}", { p0: value }) : tr("Remise")}</span>
        </POSButton>
      )}
      {hasGroups && (
        <POSButton
          variant="secondary"
          size="sm"
          disabled={isEditing}
          onClick={open("group")}
          className="min-w-0 flex-1"
        >
          <Users aria-hidden size={18} className="shrink-0" />
          <span className="truncate">{group?.name || tr("Groupe")}</span>
        </POSButton>
      )}
    </div>
  );
}

/** Phones have no room for the tiles. It stands last: each dish would move the tip from under the finger. */
function CompactLines({ lines }: { lines: readonly CartLine[] }) {
  return (
    <ul className="order-last max-h-32 overflow-y-auto overscroll-contain rounded-md bg-surface-2 px-3 py-2 text-sm md:hidden">
      {lines.map((line) => (
        <li key={line.cartId} className="flex justify-between gap-3 py-0.5">
          <span className="min-w-0 truncate">
            {line.quantity}x {line.name}
          </span>
          <span className="tabular-nums">{formatMoney(cartLineTotal(line))}</span>
        </li>
      ))}
    </ul>
  );
}

/** Beside the sum, where it moves no way to pay: the server would refuse the order with the money in the hand. */
function MissingDishes() {
  const missing = [...useShortages().values()].map(({ name, most }) => `${name} : ${shortageText(most)}`);
  if (missing.length === 0) return null;

  return (
    <p role="alert" className="line-clamp-2 text-sm leading-4 font-semibold text-error">
      {missing.join(", ")}
    </p>
  );
}

function GuestName() {
  const name = useStore(CartStore, (state) => state.guestName);
  const isAsked = useStore(salesRulesStore, (state) => state.rules.askCustomerFirstName);
  const customer = useStore(CartStore, (state) => state.customer);
  if (!isAsked || customer) return null;

  return (
    <label className="block">
      <span className={ds.form.label}>{tr("Prénom du client")}</span>
      <input
        type="text"
        maxLength={60}
        autoComplete="off"
        placeholder={tr("Pour appeler la commande")}
        value={name}
        onChange={(event) => CartStore.getState().setGuestName(event.target.value)}
        className={cn(ds.form.input, "mt-1.5 disabled:opacity-40")}
      />
    </label>
  );
}

/** What is due, and how the customer pays it. */
export function PaymentModal(props: PaymentModalProps) {
  const { cartItems, cartTotal, toReturn, tip, isProcessing, onTipChange, onSplitFromItem, onCancel } = props;
  const totals = useCartTotals();
  const customer = useStore(CartStore, (state) => state.customer);
  const editedId = useEditedId();
  const isEditing = editedId !== undefined;
  // Only a new order can be left to be paid later; a rewritten one is saved without its payment.
  const onPayLater = isEditing ? undefined : props.onPayLater;
  const toggles = useStore(deviceSettingsStore, (state) => state.paymentMethods);
  const canSplit =
    useStore(businessStore, ({ features }) => isPaymentOffered("MIXED", toggles, features)) &&
    onSplitFromItem !== undefined;

  return (
    <DialogFrame
      label={tr("Encaisser")}
      maxWidth="max-w-5xl"
      height="tall"
      focus="dialog"
      data-toasts="foot-always"
      onDismiss={isProcessing ? undefined : () => guardedNavigate(onCancel)}
      className="flex-row"
    >
      <div data-keyboard-when-touched className="flex w-full flex-col md:w-[27rem] md:shrink-0">
        <div className="flex shrink-0 items-center justify-between gap-4 border-b border-border px-5 py-3">
          <div className="-my-1 min-w-0">
            <h2 className={ds.text.dialogTitle}>{tr("Encaisser")}</h2>
            <MissingDishes />
          </div>
          <div className="shrink-0 text-end">
            <div className="text-sm text-muted">{toReturn > 0 ? tr("À rendre") : tr("À payer")}</div>
            <div className="font-display text-3xl leading-none font-bold tabular-nums">
              {formatMoney(toReturn || cartTotal)}
            </div>
          </div>
        </div>
        {editedId && <MessagesAbout ids={[editedId]} />}
        {/* The foot stays free: "Annuler" works meanwhile. */}
        <div className="relative flex min-h-0 flex-1 flex-col">
          {isProcessing && (
            <div
              role="status"
              className="absolute inset-0 z-10 flex flex-col items-center justify-center gap-3 bg-surface/90 font-semibold"
            >
              <LoaderCircle aria-hidden size={32} className="animate-spin text-action-text" />
              {tr("Traitement en cours...")}
            </div>
          )}
          <div className="flex min-h-0 flex-1 flex-col gap-3 *:shrink-0 overflow-y-auto overscroll-contain px-5 py-4">
            <DisplayFlowBanner />
            <CompactLines lines={cartItems} />
            <PriceButtons onLeave={onCancel} />
            <TipRow tip={tip} onTipChange={onTipChange} />
            {/* Also where nobody may change them: the ways to pay are touched by heart, in their usual places. */}
            <fieldset disabled={isEditing} className="flex min-w-0 flex-col gap-3">
              <CustomerPicker
                customer={customer}
                onChange={(next) => CartStore.getState().setCustomer(next)}
                size="compact"
              />
              <GuestName />
            </fieldset>
            {/* Where there is no height for all of it, the way to pay comes first. So it does on phones: further down
                it would lie where the button was that opened this dialog. A low laptop has just room without the
                question. */}
            <div className="flex flex-col gap-3 max-md:order-first sideways:order-first">
              <h3 className="mt-1 text-sm font-semibold text-muted sideways:sr-only md:[@media(max-height:40rem)]:sr-only">
                {tr("Comment le client va-t-il payer ?")}
              </h3>
              <PaymentMethods {...props} />
            </div>
            {/* Under the ways to pay: nothing moves under a finger that comes from the tip. */}
            {tip > 0 && (
              <p className="flex justify-between text-sm font-semibold">
                <span>{tr("Total avec pourboire")}</span>
                <span className="tabular-nums">{formatMoney(cartTotal)}</span>
              </p>
            )}
            <DiscountNote {...totals} />
          </div>
        </div>
        <footer className="flex shrink-0 gap-2 border-t border-border px-5 py-3">
          {onPayLater && (
            <POSButton
              variant="secondary"
              disabled={isProcessing}
              onClick={onPayLater}
              className="w-34 px-2 text-sm leading-tight max-md:w-auto max-md:flex-2"
            >
              {customer ? tr("Payer plus tard") : tr("Payer plus tard · choisir le client")}
            </POSButton>
          )}
          {/* On a tablet it lies where the button was that opened this dialog, and books nothing. */}
          <POSButton variant="secondary" onClick={onCancel} className="flex-1 px-4">
            {tr("Annuler")}
          </POSButton>
        </footer>
      </div>

      {/* After the controls, so that the first press of a key does not fall on a line of the order. */}
      <div className="min-w-0 flex-1 overflow-y-auto overscroll-contain border-e border-border p-4 max-md:hidden md:order-first">
        <SplitItemsSection
          items={cartItems}
          title={tr("Commande · {{p0}} article(s)", { p0: unitsOf(cartItems) })}
          {...(canSplit ? { hint: tr("Touchez un article pour séparer l’addition"), onSelect: onSplitFromItem } : {})}
        />
      </div>
    </DialogFrame>
  );
}
