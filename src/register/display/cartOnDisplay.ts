import { pushCartToDisplay, setDisplayCartSource, showCartOnDisplay, type ShownCart } from "@/core/display/cartDisplay";
import { onDisplaySyncRequest, sendDisplayPreview, sendDisplayUpsell } from "@/core/display/displayTransport";
import { round2 } from "@/core/lib/money";
import { loyaltyRewardName } from "@/pricing/loyalty";
import { serviceModeStore } from "@/register/serviceModeStore";
import { CartStore, cartTotals } from "../cart/CartStore";
import { servingStore } from "../cart/serving";
import { catalogStore } from "../catalog/catalogStore";
import { type CheckoutAmounts, currentAmounts } from "../checkout/checkoutAmounts";
import { withComboDishes } from "../combos/comboSteps";

/** Guests share the bill: what the one who is paying is asked for. */
let guestPart: number | null = null;

export function askGuestFor(amount: number | null): void {
  guestPart = amount;
  if (CartStore.getState().items.length > 0) pushCartToDisplay();
}

function readCart(): ShownCart {
  const { tip, loyalty, lockedLoyaltyDiscount } = CartStore.getState();
  const { lines, total, subtotal, formulaResult, groupDiscountAmount, discountAmount } = cartTotals();
  const { grandTotal, creditNoteApplied, restToPay } = currentAmounts();
  const rewardName = loyaltyRewardName(loyalty);

  return {
    items: withComboDishes(lines, catalogStore.getState().combos),
    total: restToPay,
    subtotal,
    formulas: formulaResult.applications.map(({ name, saving }) => ({ name, saving })),
    groupDiscount: groupDiscountAmount,
    discount: discountAmount,
    tip,
    deliveryFee: round2(grandTotal - total),
    creditNote: creditNoteApplied,
    loyaltyDiscount: (loyalty?.redemptionEuros ?? 0) + lockedLoyaltyDiscount,
    ...(rewardName ? { loyaltyRewardName: rewardName } : {}),
    // How the whole bill comes about says nothing of a part.
    ...(guestPart === null ? {} : { total: guestPart, subtotal: 0 }),
  };
}

/** What is tapped while a customer pays belongs to the next one: the screen goes on asking for this one's money. */
let asked: ShownCart | undefined;
servingStore.subscribe(({ beingPaid }, previous) => {
  if (beingPaid === previous.beingPaid) return;
  asked = beingPaid ? readCart() : undefined;
  if (!beingPaid && CartStore.getState().items.length > 0) pushCartToDisplay();
});

setDisplayCartSource(() => asked ?? readCart());

let shown: CheckoutAmounts | undefined;

/** What is due also changes with the delivery, a credit note and new formulas, while the lines stay as they are. */
function followAmounts(): void {
  if (CartStore.getState().items.length === 0) return;

  const amounts = currentAmounts();
  if (amounts.grandTotal === shown?.grandTotal && amounts.restToPay === shown.restToPay) return;

  shown = amounts;
  pushCartToDisplay();
}

for (const store of [CartStore, serviceModeStore]) store.subscribe(followAmounts);

onDisplaySyncRequest(showCartOnDisplay);

// A display that outlived a reload of the till still shows the cart, the offer or the product of before.
showCartOnDisplay();
sendDisplayPreview(null);
sendDisplayUpsell(null);
