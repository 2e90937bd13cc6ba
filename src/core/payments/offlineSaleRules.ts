import { round2 } from "@/core/lib/money";
import { applyDiscount } from "@/core/orders/discount";
import type { AppliedFormula, AppliedLineDiscount, LineDiscount, OrderItem } from "@/core/orders/order";
import type { RegisterOrderInput } from "@/core/orders/service/orderRequest";
import { tr } from "@/i18n";
import type { CheckoutMethod, PaymentDetails, PaymentLine } from "./paymentDetails";

/** The means a part of an offline split payment may use: the others need the server or the terminal. */
export const OFFLINE_PAYMENT_METHODS: ReadonlyArray<PaymentLine["method"]> = ["CASH", "COUNTER", "MEAL_VOUCHER"];

export interface OfflineSale {
  method: CheckoutMethod;
  details?: PaymentDetails;
  payload: RegisterOrderInput;
  cardAmountToCharge: number;
  creditNoteApplied: number;
  isEditing: boolean;
}

/** Why this sale cannot be taken while the server is out of reach, in words for the cashier; nothing when it can. */
export function getOfflinePaymentBlocker({
  method,
  details,
  payload,
  cardAmountToCharge,
  creditNoteApplied,
  isEditing,
}: OfflineSale): string | undefined {
  if (isEditing) return tr("Modification de commande impossible hors-ligne : reconnectez avant de valider");
  if (cardAmountToCharge > 0 || method === "CARD")
    return tr(
      "Carte integree indisponible hors-ligne : encaissez en especes, ticket restaurant ou TPE autonome (paiement comptoir)",
    );
  if (creditNoteApplied > 0)
    return tr("Avoir utilisable seulement en ligne : reconnectez ou changez de moyen de paiement");
  if (payload.loyaltyRedeem) return tr("Points fidelite utilisables seulement en ligne : retirez-les ou reconnectez");
  if (payload.customerGroupId)
    return tr("Remise de groupe client verifiee par le serveur : reconnectez avant de valider");
  if (payload.serviceMode === "DELIVERY") return tr("Livraison indisponible hors-ligne : reconnectez avant de valider");

  const parts = details?.payments ?? [];

  if (
    method === "MIXED" &&
    (parts.length === 0 || parts.some((part) => !OFFLINE_PAYMENT_METHODS.includes(part.method)))
  ) {
    return tr("Paiement partage hors-ligne : seulement especes, ticket restaurant et paiement comptoir");
  }

  return undefined;
}

/** A card taken offline was taken on a terminal of its own. */
export const toOfflinePaymentMethod = (method: CheckoutMethod): CheckoutMethod =>
  method === "CARD" ? "COUNTER" : method;

export interface OfflinePriceLine {
  unitPrice: number;
  totalPrice: number;
  taxRate?: number;
  taxParts?: OrderItem["taxParts"];
  lineDiscount: AppliedLineDiscount | null;
  formula: AppliedFormula | null;
}

/** The priced lines of an offline sale, in the order of the cart. */
export interface OfflinePriceLines {
  lines: OfflinePriceLine[];
  discountAmount: number;
  /** What is due, without the tip. */
  total: number;
}

/** What the pricing of an offline sale reads of a cart line. */
export interface PricedCartLine {
  cartId: string;
  menuItemId: string;
  price: number;
  quantity: number;
  lineDiscount?: LineDiscount | null;
}

/** What it reads of the register's formula result. */
export interface PricedFormulas {
  applications: ReadonlyArray<{ name: string; allocations: ReadonlyArray<{ key: string; discount: number }> }>;
  lineDiscounts: ReadonlyMap<string, number> | Readonly<Record<string, number>>;
}

export interface OfflinePricing {
  items: readonly PricedCartLine[];
  formula?: PricedFormulas | null;
  discountAmount: number;
  total: number;
  vatRateOf: (productId: string) => number | null | undefined;
}

export function buildOfflinePriceLines({
  items,
  formula,
  discountAmount,
  total,
  vatRateOf,
}: OfflinePricing): OfflinePriceLines {
  const namesByLine = new Map<string, Set<string>>();

  for (const { name, allocations } of formula?.applications ?? []) {
    for (const { key, discount } of allocations) {
      if (discount > 0) namesByLine.set(key, (namesByLine.get(key) ?? new Set()).add(name));
    }
  }

  const formulaDiscountOf = (cartId: string): number => {
    const discounts = formula?.lineDiscounts;

    return round2(
      (discounts instanceof Map
        ? discounts.get(cartId)
        : (discounts as Record<string, number> | undefined)?.[cartId]) ?? 0,
    );
  };

  const lines = items.map((item): OfflinePriceLine => {
    const unit = applyDiscount(item.price, item.lineDiscount);
    const formulaDiscount = formulaDiscountOf(item.cartId);
    const totalPrice = round2(Math.max(0, unit * item.quantity - formulaDiscount));
    const taxRate = vatRateOf(item.menuItemId);

    return {
      unitPrice: item.quantity > 0 ? round2(totalPrice / item.quantity) : unit,
      totalPrice,
      ...(taxRate === null || taxRate === undefined ? {} : { taxRate }),
      lineDiscount: item.lineDiscount
        ? { ...item.lineDiscount, amount: round2((item.price - unit) * item.quantity), originalUnitPrice: item.price }
        : null,
      formula:
        formulaDiscount > 0
          ? { name: [...(namesByLine.get(item.cartId) ?? [])].join(" + "), amount: formulaDiscount }
          : null,
    };
  });

  return { lines, discountAmount: round2(discountAmount), total: round2(total) };
}
