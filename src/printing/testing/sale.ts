import type { OrderItem } from "@/core/orders/order";
import type { ReceiptOrder } from "../model/orderAmounts";

const line = (name: string, quantity: number, unitPrice: number, more: Partial<OrderItem> = {}): OrderItem => ({
  id: name,
  menuItemId: name,
  name,
  quantity,
  unitPrice,
  totalPrice: unitPrice * quantity,
  taxRate: 10,
  isHeld: false,
  firedAt: null,
  courseNumber: null,
  ...more,
});

/**
 * A table's meal as the back end priced it: options, every kind of discount on a line, two VAT rates, a mixed payment
 * with a tip.
 */
export const paidSale: ReceiptOrder = {
  id: "sale",
  orderNumber: "20260314-0042",
  displayOrderNumber: "42",
  status: "PAID",
  paymentStatus: "SUCCEEDED",
  totalAmount: 84.22,
  tip: 3,
  discountType: "percent",
  discountValue: 5,
  discountAmount: 4.43,
  paymentMethod: "MIXED",
  paymentLines: [
    { method: "CASH", amount: 20 },
    { method: "CARD", amount: 67.22 },
  ],
  kioskId: null,
  kioskName: null,
  kitchenNote: "Allergie aux arachides, merci de bien nettoyer la planche",
  fiscalNumber: 1207,
  isFinalized: true,
  source: "POS",
  serviceMode: "DINE_IN",
  covers: 2,
  customerName: null,
  customerPhone: null,
  customerEmail: null,
  createdAt: "2026-03-14T20:05:00",
  updatedAt: "2026-03-14T20:05:00",
  items: [
    line("Burger du Comptoir", 2, 20, {
      note: "Sans sel si possible",
      options: [
        { name: "À point", price: 0, groupName: "Cuisson :" },
        { name: "Bacon", price: 2, groupName: "Suppléments" },
        { name: "Cheddar", price: 1.5, groupName: "Suppléments" },
        { name: "Sans Oignons", price: 0, groupName: "Ingrédients", removed: true },
        { name: "Pain brioché", price: 0, groupName: "Pain", isDefault: true },
      ],
    }),
    line("Œuf parfait, crème de champignons", 1, 8.55, {
      lineDiscount: { type: "percent", value: 10, amount: 0.95, originalUnitPrice: 9.5 },
    }),
    line("Spritz du Comptoir", 1, 9, { taxRate: 20 }),
    line("Crêpes au beurre salé", 1, 7.5),
    line("Expresso", 1, 2.2, { totalPrice: 1.1, formula: { name: "Crêpes et café", amount: 1.1 } }),
    line("Blonde pression", 3, 7.5, {
      taxRate: 20,
      options: [{ name: "Pinte 50 cl", price: 3.5, groupName: "Format" }],
    }),
    line("Eau minérale 50 cl", 1, 0, { lineDiscount: { type: "free", value: 0, amount: 3.5, originalUnitPrice: 3.5 } }),
  ],
};

export const restaurant = {
  name: "Le Comptoir du Marché",
  address: "12 place des Halles, 69001 Lyon",
  phone: "04 65 71 20 24",
  siret: "000 000 000 00000",
  tvaNumber: "FR00000000000",
};
