import { z } from "zod";

/** What a till sends. A null where a field may be absent means the same: clients write both. */
const optional = <T extends z.ZodType>(schema: T) =>
  schema
    .nullish()
    .transform((value) => value ?? undefined)
    .optional();

/** A text that is too long is cut: refusing a sale for it would help nobody. */
const cut = (max: number) => z.string().transform((value) => value.trim().slice(0, max).trim());
const text = (max: number) => optional(cut(max));
const id = z.string().min(1).max(200);
/** Whole numbers only: selling a thousandth of a dish would be a discount without the right to give one. */
export const quantity = z.number().int().positive().max(9999);
const amount = z.number().min(0).max(1_000_000);

/** Names and prices of options are read from the menu; the ids say which ones. */
export interface ChosenOption {
  id: string;
  name?: string;
  removed?: boolean | null;
  /** The options of an option that is itself a product. */
  subOptions?: ChosenOption[];
}
const chosenOption: z.ZodType<ChosenOption> = z.object({
  id,
  name: text(500),
  removed: z.boolean().nullish(),
  subOptions: optional(z.array(z.lazy(() => chosenOption)).max(100)),
});

export const lineDiscount = z.object({
  type: z.enum(["percent", "amount", "free"]),
  value: z.number().min(0).default(0),
  grantedBy: optional(id),
});
export type RequestedLineDiscount = z.infer<typeof lineDiscount>;

export const orderDiscount = z.object({
  type: z.enum(["percent", "amount"]),
  value: z.number().min(0),
  grantedBy: optional(id),
});
export type RequestedOrderDiscount = z.infer<typeof orderDiscount>;

const tail = {
  quantity,
  isHeld: z.boolean().nullish(),
  holdDelayMinutes: optional(z.number().min(0)),
  /** Of an edited order: a dish that had a delay has none any more. */
  waitsForCall: optional(z.boolean()),
  courseNumber: optional(z.number().int().min(0).max(9)),
  note: text(200),
};

const productLine = z.object({
  productId: id,
  selectedOptions: optional(z.array(chosenOption).max(200)),
  comboMenuId: optional(id),
  comboSelections: optional(
    z
      .array(z.object({ stepId: id, productId: id, selectedOptions: optional(z.array(chosenOption).max(200)) }))
      .max(100),
  ),
  lineDiscount: optional(lineDiscount),
  /** The price that the till's tile showed. */
  shownPrice: optional(amount),
  // How the till sold it while the server was away. Nobody reads it of a sale that is made now.
  offline: optional(
    z.object({
      name: cut(200),
      price: amount,
      taxRate: optional(z.number().min(0).max(100)),
      formula: optional(z.object({ name: cut(500), amount })),
    }),
  ),
  ...tail,
});

export type ProductLineRequest = z.infer<typeof productLine>;

const customLine = z.object({ name: cut(200), price: z.number().min(0).max(9999), ...tail });
export type CustomLineRequest = z.infer<typeof customLine>;

const serviceMode = z.enum(["DINE_IN", "TAKEAWAY", "DELIVERY"]);

/** What a new order and a rewritten one have in common. */
const contents = {
  items: z.array(productLine).max(500),
  customItems: optional(z.array(customLine).max(500)),
  discount: optional(orderDiscount),
  applyFormulas: z.boolean().nullish(),
  tip: optional(amount),
  serviceMode: optional(serviceMode),
  deliveryZoneId: optional(id),
  deliveryAddress: text(300),
  deliveryAddressComplement: text(300),
  deliveryPostalCode: text(20),
  deliveryCity: text(100),
  deliveryInstructions: text(500),
};

/** The `edition` of the order that the person saw: somebody may have changed it since. */
const seen = optional(z.number().int().min(0));

export const orderEdit = z.object({
  ...contents,
  seen,
  /** Names the edit for as long as the register has the order open. */
  editId: optional(id),
});
export type OrderEditRequest = z.infer<typeof orderEdit>;

export const newOrder = z.object({
  ...contents,
  restaurantId: id,
  kitchenNote: text(1000),
  externalTableBillId: optional(id),
  tableName: text(200),
  table: optional(
    z.object({
      id,
      openedAt: optional(z.string().max(40)),
      deviceId: optional(z.string().max(200)),
      covers: optional(z.number().min(0).max(999)),
    }),
  ),
  loyaltyRedeem: optional(
    z.object({ phone: z.string().min(1).max(40), points: z.number().int().positive(), rewardId: optional(id) }),
  ),
  posId: optional(z.string().max(100)),
  customerId: optional(id),
  customerGroupId: optional(id),
  customerName: text(200),
  customerPhone: text(40),
  customerEmail: text(200),
  idempotencyKey: optional(z.string().min(1).max(300)),
  /** When the till showed what the order costs, by its own clock: the deals of that moment hold. */
  pricedAt: optional(z.iso.datetime({ offset: true })),
  /** What it showed, tip included. Another sum is refused before anybody pays it. */
  shownTotal: optional(amount),
  paymentDeferred: z.boolean().nullish(),
  deferReason: text(120),
  offlineCreatedAt: optional(z.iso.datetime({ offset: true })),
  /** Who made the offline sale: often not whoever is signed in when it is sent. */
  offlineUserId: optional(id),
});
export type NewOrderRequest = z.infer<typeof newOrder>;

/** Lines taken out and products added: the small edit of an order that cannot go back to the register. */
export const itemsEdit = z.object({
  remove: z.array(id).max(500).default([]),
  add: z.array(productLine).max(500).default([]),
  seen,
});
export type ItemsEditRequest = z.infer<typeof itemsEdit>;
