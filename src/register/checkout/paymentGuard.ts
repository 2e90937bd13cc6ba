import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import type { ServiceMode } from "@/core/orders/order";
import { deliveryDraftStore } from "@/orders/deliveryDraftStore";
import { serviceModeStore } from "@/orders/serviceModeStore";
import { CartStore } from "../cart/CartStore";
import { sendsToTableInsteadOfPay } from "../salesRules/salesRules";
import { salesRulesStore } from "../salesRules/salesRulesStore";
import { checkoutStore } from "./checkoutStore";

/**
 * What asking for the payment of the cart leads to: the payment itself, first the address of a delivery, a table
 * where the order will be paid, or nothing (an empty cart, or one that is being paid).
 */
export type PaymentStep = "pay" | "delivery-address" | "send-to-table" | "none";

interface PaymentFacts {
  lineCount: number;
  isProcessing: boolean;
  hasTables: boolean;
  directPayment: boolean;
  serviceMode: ServiceMode;
  deliveryAddress: string;
}

export function paymentStep({ lineCount, isProcessing, hasTables, directPayment, serviceMode, deliveryAddress }: PaymentFacts): PaymentStep {
  if (lineCount === 0 || isProcessing) return "none";
  if (sendsToTableInsteadOfPay({ hasTables, directPayment, serviceMode })) return "send-to-table";
  return serviceMode === "DELIVERY" && deliveryAddress.trim() === "" ? "delivery-address" : "pay";
}

export const currentPaymentStep = (): PaymentStep =>
  paymentStep({
    lineCount: CartStore.getState().items.length,
    isProcessing: checkoutStore.getState().isProcessing,
    hasTables: businessStore.getState().features.tables,
    directPayment: salesRulesStore.getState().rules.directPayment,
    serviceMode: serviceModeStore.getState().mode,
    deliveryAddress: deliveryDraftStore.getState().draft.address,
  });

/** For the button that asks for payment: its label and whether it works. */
export function usePaymentStep(): PaymentStep {
  const lineCount = useStore(CartStore, (state) => state.items.length);
  const isProcessing = useStore(checkoutStore, (state) => state.isProcessing);
  const hasTables = useStore(businessStore, (state) => state.features.tables);
  const directPayment = useStore(salesRulesStore, (state) => state.rules.directPayment);
  const serviceMode = useStore(serviceModeStore, (state) => state.mode);
  const deliveryAddress = useStore(deliveryDraftStore, (state) => state.draft.address);
  return paymentStep({ lineCount, isProcessing, hasTables, directPayment, serviceMode, deliveryAddress });
}

/** The button and the key both come through here. The caller acts on any other answer than "pay". */
export function openPayment(): PaymentStep {
  const step = currentPaymentStep();
  if (step === "pay") checkoutStore.setState({ dialog: "payment", isPayLaterOpen: false, splitFromId: null });
  return step;
}
