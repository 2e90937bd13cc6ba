import { z } from "zod";
import { describeIssues } from "@/core/lib/validation";
import { tr } from "@/i18n";

const nullableText = z.string().nullish();
const amount = z.union([z.number(), z.string()]);
const moment = z.union([z.string(), z.date()]);

const optionEntry = z.looseObject({
  id: z.string().optional(),
  name: z.string(),
  price: amount.nullish(),
  groupName: nullableText,
  removed: z.boolean().nullish(),
  isDefault: z.boolean().nullish(),
  productId: nullableText,
});

const comboStepSelection = z.object({
  stepId: z.string().optional(),
  stepName: z.string(),
  productId: z.string().optional(),
  productName: z.string(),
  extraPrice: amount.nullish(),
  options: z.array(z.object({ id: z.string().optional(), name: z.string(), price: amount.nullish() })).optional(),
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
  subtotal: amount.nullish(),
  totalPrice: amount.nullish(),
  taxRate: amount.nullish(),
  selectedOptions: z.array(z.union([optionEntry, comboStepSelection])).nullish(),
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
  restaurantId: z.string().optional(),
  paymentStatus: z.string().optional(),
  source: z.string().optional(),
  total: amount.optional(),
  totalAmount: amount.optional(),
  fiscalNumber: z.number().nullish(),
  isFinalized: z.boolean().optional(),
  paymentDeferred: z.boolean().optional(),
  autoClosedAt: moment.nullish(),
  items: z.array(serverLine).optional(),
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
