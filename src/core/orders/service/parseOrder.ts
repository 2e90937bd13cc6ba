import * as z from "zod/mini";
import { describeIssues } from "@/core/lib/validation";
import { tr } from "@/i18n";

const nullableText = z.nullish(z.string());
const amount = z.union([z.number(), z.string()]);
const moment = z.union([z.string(), z.date()]);

const optionEntry = z.looseObject({
  id: z.optional(z.string()),
  name: z.string(),
  price: z.nullish(amount),
  groupName: nullableText,
  removed: z.nullish(z.boolean()),
  isDefault: z.nullish(z.boolean()),
  productId: nullableText,
});

const comboStepSelection = z.object({
  stepId: z.optional(z.string()),
  stepName: z.string(),
  productId: z.optional(z.string()),
  productName: z.string(),
  extraPrice: z.nullish(amount),
  options: z.optional(z.array(z.object({ id: z.optional(z.string()), name: z.string(), price: z.nullish(amount) }))),
});

const serverLine = z.looseObject({
  id: z.string(),
  quantity: z.number(),
  unitPrice: amount,
  productId: nullableText,
  menuItemId: nullableText,
  productName: nullableText,
  name: nullableText,
  comboMenuId: nullableText,
  subtotal: z.nullish(amount),
  totalPrice: z.nullish(amount),
  taxRate: z.nullish(amount),
  selectedOptions: z.nullish(z.array(z.union([optionEntry, comboStepSelection]))),
});

const serverOrder = z.looseObject({
  id: z.string(),
  orderNumber: z.string(),
  status: z.string(),
  createdAt: moment,
  updatedAt: moment,
  displayOrderNumber: nullableText,
  takeawayNumber: nullableText,
  kioskId: nullableText,
  kioskName: nullableText,
  paymentMethod: nullableText,
  kitchenNote: nullableText,
  deferReason: nullableText,
  serviceMode: nullableText,
  deliveryZoneId: nullableText,
  deliveryAddress: nullableText,
  deliveryAddressComplement: nullableText,
  deliveryPostalCode: nullableText,
  deliveryCity: nullableText,
  deliveryInstructions: nullableText,
  customerId: nullableText,
  customerName: nullableText,
  customerPhone: nullableText,
  customerEmail: nullableText,
  restaurantId: z.optional(z.string()),
  paymentStatus: z.optional(z.string()),
  source: z.optional(z.string()),
  total: z.optional(amount),
  totalAmount: z.optional(amount),
  fiscalNumber: z.nullish(z.number()),
  isFinalized: z.optional(z.boolean()),
  paymentDeferred: z.optional(z.boolean()),
  autoClosedAt: z.nullish(moment),
  items: z.optional(z.array(serverLine)),
});

export type ServerOrder = z.infer<typeof serverOrder>;

export function parseOrderResponse(value: unknown): ServerOrder {
  const result = serverOrder.safeParse(value);
  if (result.success) return result.data;
  throw new Error(tr("Reponse commande invalide: {{p0}}", { p0: describeIssues(result.error) }));
}

export function parseOrderListResponse(value: unknown): ServerOrder[] {
  const result = z.array(serverOrder).safeParse(value);
  if (result.success) return result.data;
  throw new Error(tr("Reponse liste de commandes invalide: {{p0}}", { p0: describeIssues(result.error) }));
}
