import type { OrderLine, OrderRecord } from "./orders";

/**
 * - `sealed`: the journal holds it for good. Changing that for a field that stored orders have breaks the chains of
 *   today: it takes a new version of the seal (`fiscal/journal.ts`).
 * - `shown`: the tills get it.
 * - `moved`: a dish that moves to another table takes it along into its new order.
 */
type Use = "sealed" | "shown" | "moved";

/**
 * Where each field of an order goes, other than into the data file; `[]`: nowhere. A new one has to say it here, or the
 * types do not pass: nothing goes out by itself.
 */
const ORDER_FIELDS = {
  id: ["sealed", "shown"],
  orderNumber: ["sealed", "shown"],
  displayOrderNumber: ["sealed", "shown"],
  status: ["shown", "moved"],
  source: ["sealed", "shown", "moved"],
  serviceMode: ["sealed", "shown", "moved"],
  items: ["sealed"],
  total: ["sealed", "shown", "moved"],
  tip: ["sealed", "shown"],
  tipUserId: ["sealed", "shown", "moved"],
  deliveryFee: ["sealed", "shown"],
  discountType: ["sealed", "shown"],
  discountValue: ["sealed", "shown"],
  discountGrantedBy: ["sealed", "shown"],
  isDiscountOfTable: ["sealed"],
  discountAmount: ["sealed", "shown", "moved"],
  applyFormulas: ["sealed", "shown", "moved"],
  customerGroupId: ["sealed", "shown", "moved"],
  customerGroupName: ["sealed", "shown", "moved"],
  groupDiscountPercent: ["sealed", "shown", "moved"],
  groupDiscountAmount: ["sealed", "shown", "moved"],
  loyaltyRedeem: [],
  loyaltyDiscountAmount: ["sealed", "shown"],
  loyaltyPointsRedeemed: ["sealed", "shown"],
  loyaltyRewardName: ["sealed", "shown"],
  hasLoyaltyShares: ["sealed"],
  sharedRewards: [],
  promoCode: ["sealed", "shown"],
  promoDiscountAmount: ["sealed", "shown"],
  kitchenNote: ["sealed", "shown", "moved"],
  paymentMethod: ["sealed", "shown", "moved"],
  paymentStatus: ["sealed", "shown", "moved"],
  paidAt: ["sealed", "shown"],
  paymentLines: ["sealed", "shown"],
  cashReceived: ["sealed", "shown"],
  cashChange: ["sealed", "shown"],
  paymentDeferred: ["sealed", "shown", "moved"],
  deferReason: ["sealed", "shown", "moved"],
  fiscalNumber: ["sealed", "shown"],
  isFinalized: ["sealed", "shown", "moved"],
  refundedAmount: ["sealed", "shown"],
  refundedItemIds: ["sealed", "shown"],
  edition: [],
  editedBy: [],
  charging: ["shown"],
  soldBefore: ["sealed"],
  preparingAt: ["sealed", "shown", "moved"],
  readyAt: ["sealed", "shown", "moved"],
  kioskId: ["sealed", "shown", "moved"],
  kioskName: ["sealed", "shown", "moved"],
  posId: ["sealed", "shown", "moved"],
  userId: ["sealed", "shown", "moved"],
  user: ["sealed", "shown", "moved"],
  customerId: ["sealed", "shown", "moved"],
  customerName: ["shown", "moved"],
  customerPhone: ["shown", "moved"],
  customerEmail: ["shown", "moved"],
  deliveryZoneId: ["sealed", "shown", "moved"],
  deliveryAddress: ["shown", "moved"],
  deliveryAddressComplement: ["shown", "moved"],
  deliveryPostalCode: ["sealed", "shown", "moved"],
  deliveryCity: ["sealed", "shown", "moved"],
  deliveryInstructions: ["shown", "moved"],
  externalTableBillId: ["sealed", "shown"],
  tableName: ["sealed", "shown", "moved"],
  ticketTable: ["moved"],
  movedTo: ["shown"],
  table: ["sealed"],
  autoClosedAt: ["shown"],
  idempotencyKey: ["sealed"],
  askedFor: ["sealed"],
  createdAt: ["sealed", "shown"],
  pricedAt: ["sealed", "shown"],
  updatedAt: ["shown"],
  receivedAt: ["sealed"],
  offlineBy: ["sealed", "shown", "moved"],
} as const satisfies Record<keyof OrderRecord, readonly Use[]>;

/** The same of each line. A line that moves takes everything along. */
const LINE_FIELDS = {
  id: ["sealed", "shown"],
  productId: ["sealed", "shown"],
  productName: ["sealed", "shown"],
  categoryId: ["sealed", "shown"],
  quantity: ["sealed", "shown"],
  grossUnitPrice: ["sealed"],
  offerUnitAmount: ["sealed"],
  offerId: ["sealed"],
  offerName: ["sealed"],
  unitPrice: ["sealed", "shown"],
  subtotal: ["sealed", "shown"],
  taxRate: ["sealed", "shown"],
  taxParts: ["sealed", "shown"],
  selectedOptions: ["sealed", "shown"],
  ingredients: ["sealed"],
  comboMenuId: ["sealed", "shown"],
  lineDiscount: ["sealed"],
  discountAmount: ["sealed"],
  formulaName: ["sealed"],
  formulaAmount: ["sealed"],
  groupAmount: ["sealed"],
  rewardAmount: ["sealed", "shown"],
  isHeld: ["shown"],
  holdDelayMinutes: [],
  firedAt: ["shown"],
  courseNumber: ["sealed", "shown"],
  note: ["sealed", "shown"],
} as const satisfies Record<keyof OrderLine, ReadonlyArray<Exclude<Use, "moved">>>;

type FieldsFor<F extends Record<string, readonly Use[]>, U extends Use> = {
  [K in keyof F]: U extends F[K][number] ? K : never;
}[keyof F];

const fieldsFor = (fields: Record<string, readonly Use[]>, use: Use): string[] =>
  Object.keys(fields).filter((name) => fields[name]?.includes(use));

/** Copies those fields that the record has. */
const picker =
  <T, K extends keyof T>(names: readonly string[]) =>
  (record: T): Pick<T, K> => {
    const picked: Partial<T> = {};
    for (const name of names as K[]) if (record[name] !== undefined) picked[name] = record[name];
    return picked as Pick<T, K>;
  };

export const shownOfOrder = picker<OrderRecord, FieldsFor<typeof ORDER_FIELDS, "shown">>(
  fieldsFor(ORDER_FIELDS, "shown"),
);
export const shownOfLine = picker<OrderLine, FieldsFor<typeof LINE_FIELDS, "shown">>(fieldsFor(LINE_FIELDS, "shown"));
export const movedOfOrder = picker<OrderRecord, FieldsFor<typeof ORDER_FIELDS, "moved">>(
  fieldsFor(ORDER_FIELDS, "moved"),
);

// By name: a seal must not depend on the order in which the fields stand here.
export const sealedOfOrder = picker<OrderRecord, FieldsFor<typeof ORDER_FIELDS, "sealed">>(
  fieldsFor(ORDER_FIELDS, "sealed").sort(),
);
export const sealedOfLine = picker<OrderLine, FieldsFor<typeof LINE_FIELDS, "sealed">>(
  fieldsFor(LINE_FIELDS, "sealed").sort(),
);
