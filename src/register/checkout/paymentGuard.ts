import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { toast } from "@/core/notify/notifStore";
import type { ServiceMode } from "@/core/orders/order";
import { owedFor } from "@/core/orders/owedFor";
import { getPermissions, usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { sendsToTableInsteadOfPay } from "@/pricing/salesRules/salesRules";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { CartStore } from "../cart/CartStore";
import { hasGroupConflict } from "../cart/groupConflict";
import { promisePrices } from "../cart/promisedPrices";
import { catalogStore } from "../catalog/catalogStore";
import { takesCounted } from "../catalog/shortages";
import { editingOrderStore } from "../editing/editingOrderStore";
import { checkoutStore } from "./checkoutStore";
import { hasBegunSplit } from "./sharedBill";

/**
 * What asking for the payment of the cart leads to: the payment itself, first the address of a delivery, a table
 * where the order will be paid, or nothing (an empty cart, one that is being paid, or discounts that exclude each
 * other).
 */
export type PaymentStep = "pay" | "delivery-address" | "send-to-table" | "none";

interface TableFacts {
  hasTables: boolean;
  /** The restaurant lets orders be paid here, or this one cannot go to a table: it is being edited. */
  directPayment: boolean;
  serviceMode: ServiceMode;
  /** The member may take payments. */
  mayCollect: boolean;
}

interface PaymentFacts extends TableFacts {
  lineCount: number;
  isProcessing: boolean;
  hasConflict: boolean;
  deliveryAddress: string;
}

/** The cart goes to a table, and is paid there. */
const paysAtTable = ({ mayCollect, ...facts }: TableFacts): boolean =>
  sendsToTableInsteadOfPay(facts) || (facts.hasTables && !mayCollect);

function paymentStep({ lineCount, isProcessing, hasConflict, deliveryAddress, ...facts }: PaymentFacts): PaymentStep {
  if (lineCount === 0 || isProcessing) return "none";
  if (paysAtTable(facts)) return "send-to-table";
  if (hasConflict) return "none";
  return facts.serviceMode === "DELIVERY" && deliveryAddress.trim() === "" ? "delivery-address" : "pay";
}

export const currentPaymentStep = (): PaymentStep =>
  paymentStep({
    lineCount: CartStore.getState().items.length,
    isProcessing: checkoutStore.getState().isProcessing,
    hasConflict: hasGroupConflict(CartStore.getState()),
    hasTables: businessStore.getState().features.tables,
    directPayment: salesRulesStore.getState().rules.directPayment || editingOrderStore.getState().editingOrder !== null,
    serviceMode: serviceModeStore.getState().mode,
    mayCollect: getPermissions().can("process_payment"),
    deliveryAddress: deliveryDraftStore.getState().draft.address,
  });

/** Whether the pay button offers a table instead of the payment. */
export function usePaysAtTable(): boolean {
  const hasTables = useStore(businessStore, (state) => state.features.tables);
  const isEditing = useStore(editingOrderStore, (state) => state.editingOrder !== null);
  const directPayment = useStore(salesRulesStore, (state) => state.rules.directPayment) || isEditing;
  const serviceMode = useStore(serviceModeStore, (state) => state.mode);
  const { can } = usePermissions();
  return paysAtTable({ hasTables, directPayment, serviceMode, mayCollect: can("process_payment") });
}

/** The button and the key both come through here. The caller acts on any other answer than "pay". */
export function openPayment(): PaymentStep {
  const step = currentPaymentStep();
  const { editingOrder } = editingOrderStore.getState();

  if (step === "pay" && editingOrder && owedFor(editingOrder).payAt) {
    toast(
      tr("Cette commande est ouverte à une table : enregistrez-la sans encaisser, ses clients paient là-bas."),
      "info",
    );
    return "none";
  }

  if (step === "pay") {
    promisePrices();
    // A colleague may have sold the last ones a moment ago. When the server refuses the order, a terminal that the till
    // does not reach has taken the money already.
    const { menuItemById, loadMenu } = catalogStore.getState();
    if (takesCounted(CartStore.getState().items, menuItemById)) void loadMenu({ silent: true });

    if (hasBegunSplit()) {
      checkoutStore.setState({ dialog: "split-payment", isPayLaterOpen: false, splitFromId: null });
      return "none";
    }

    checkoutStore.setState({ dialog: "payment", isPayLaterOpen: false, splitFromId: null });
  }

  return step;
}
