import { businessStore } from "@/core/business/businessStore";
import { toast } from "@/core/notify/notifStore";
import type { CheckoutMethod, PaymentLine } from "@/core/payments/paymentDetails";
import { tr } from "@/i18n";
import { mealVoucherDetails } from "@/payments/collect/paymentDetails";
import { paysRestOfDeposit } from "@/payments/credits/besideDeposit";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { isPaymentOffered } from "@/settings/device/tillPreferences";
import { unsavedChangesStore } from "@/ui/unsaved";
import { CartStore } from "../cart/CartStore";
import { groupConflictText } from "../cart/groupConflict";
import { customerDisplayFlowStore } from "../display/customerDisplayFlowStore";
import { currentAmounts } from "./checkoutAmounts";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";
import { processOrder } from "./processOrder";

export type PaymentChoice = Exclude<CheckoutMethod, "CREDIT_NOTE">;
export type PaymentChoiceAction =
  | "open-meal-voucher"
  | "open-split-payment"
  | "open-cash-calculator"
  | "process-payment";

const ACTIONS: Partial<Record<string, PaymentChoiceAction>> = {
  MEAL_VOUCHER: "open-meal-voucher",
  MIXED: "open-split-payment",
  CASH: "open-cash-calculator",
};

/** What the register does next once the cashier chose how the customer pays. */
export const paymentChoiceAction = (method: string): PaymentChoiceAction => ACTIONS[method] ?? "process-payment";

const mealVoucherCap = () => salesRulesStore.getState().rules.mealVoucherDailyCap;

async function choosePayment(method: PaymentChoice, splitFromId: string | null): Promise<void> {
  if (
    checkoutStore.getState().isProcessing ||
    !isPaymentOffered(method, deviceSettingsStore.getState().paymentMethods, businessStore.getState().features)
  )
    return;

  customerDisplayFlowStore.getState().finish();
  closeCheckoutDialogs();
  const conflict = groupConflictText(CartStore.getState());
  if (conflict) return toast(conflict, "error");

  const { creditNoteApplied, deposit, restToPay } = currentAmounts();
  if (deposit > 0 && !paysRestOfDeposit(creditNoteApplied > 0 ? "CREDIT_NOTE" : method))
    return toast(tr("Après un acompte, règle le reste en espèces ou au TPE externe"), "info");
  if (creditNoteApplied > 0 && restToPay <= 0) return processOrder("COUNTER");
  // Paid in advance, in cash: what was too much goes back out of the drawer.
  if (deposit > 0 && restToPay <= 0) return processOrder("CASH");

  switch (paymentChoiceAction(method)) {
    case "open-meal-voucher":
      if (restToPay <= mealVoucherCap()) return processOrder("MEAL_VOUCHER", { voucherAmount: restToPay });
      return checkoutStore.setState({ dialog: "meal-voucher" });
    case "open-split-payment":
      return checkoutStore.setState({ dialog: "split-payment", splitFromId });
    case "open-cash-calculator":
      if (!salesRulesStore.getState().rules.changeCalculation) return processOrder("CASH", { cashAmount: restToPay });
      return checkoutStore.setState({ dialog: "cash-calculator" });
    default:
      return processOrder(method);
  }
}

/** The choice of the payment dialog and of its keys, once it is said what becomes of a customer who is half typed. */
export async function handlePaymentChoice(method: PaymentChoice, splitFromId: string | null = null): Promise<void> {
  let payment: Promise<void> | undefined;
  await unsavedChangesStore.getState().guardedNavigate(() => {
    payment = choosePayment(method, splitFromId);
  });
  return payment;
}

/** Opens the split payment on a line tapped in the payment dialog. */
export const splitFromItem = (cartId: string): Promise<void> => handlePaymentChoice("MIXED", cartId);

export function confirmMealVoucher(complementMethod: "CASH" | "CARD"): Promise<void> {
  closeCheckoutDialogs();

  return processOrder(
    "MEAL_VOUCHER",
    mealVoucherDetails(currentAmounts().restToPay, mealVoucherCap(), complementMethod),
  );
}

export function confirmCash(cashAmount: number): Promise<void> {
  closeCheckoutDialogs();
  return processOrder("CASH", { cashAmount });
}

export function confirmSplit(payments: PaymentLine[]): Promise<void> {
  closeCheckoutDialogs();
  return processOrder("MIXED", { payments });
}
