import { round2 } from "@/core/lib/money";
import type { OrderDiscount, ServiceMode } from "@/core/orders/order";
import type { RegisterOrderInput, RequestLine } from "@/core/orders/service/orderRequest";
import type { CustomerRef } from "@/customers/records";
import type { CartLine } from "@/pricing/cartLine";
import { type LoyaltyRedemption, toLoyaltyRedeem } from "@/pricing/loyalty";

export interface DeliveryAddress {
  zoneId?: string | null;
  address: string;
  addressComplement?: string;
  postalCode?: string;
  city?: string;
  instructions?: string;
}

/** Everything of a sale at one moment. */
export interface OrderSnapshot {
  items: readonly CartLine[];
  restaurantId: string;
  kitchenNote?: string;
  /** What the discount on the whole order takes off. */
  discountAmount: number;
  /** The percentage that this amount is. */
  discountPercent?: number | undefined;
  discountGrantedBy?: string | undefined;
  loyalty?: LoyaltyRedemption | null;
  tip: number;
  posId?: string | null;
  customer?: CustomerRef | null;
  customerGroupId?: string | null;
  guestName?: string;
  serviceMode: ServiceMode;
  delivery?: DeliveryAddress | null;
}

const toRequestLine = (line: CartLine): RequestLine => ({
  menuItemId: line.menuItemId,
  name: line.name,
  quantity: line.quantity,
  price: line.price,
  ...(line.selectedOptions ? { selectedOptions: line.selectedOptions } : {}),
  ...(line.isHeld ? { isHeld: true } : {}),
  ...(line.isHeld && line.holdDelayMinutes ? { holdDelayMinutes: line.holdDelayMinutes } : {}),
  ...(line.courseNumber ? { courseNumber: line.courseNumber } : {}),
  ...(line.comboMenuId ? { comboMenuId: line.comboMenuId, comboSelections: line.comboSelections ?? [] } : {}),
  ...(line.lineDiscount ? { lineDiscount: line.lineDiscount } : {}),
  ...(line.note ? { note: line.note } : {}),
});

/** Trims the texts and leaves out the empty ones. */
const texts = <K extends string>(fields: Record<K, string | null | undefined>): Partial<Record<K, string>> =>
  Object.fromEntries(
    Object.entries<string | null | undefined>(fields)
      .map(([key, value]) => [key, value?.trim()])
      .filter(([, value]) => value),
  ) as Partial<Record<K, string>>;

const deliveryFields = (delivery: DeliveryAddress) => ({
  ...texts({ deliveryZoneId: delivery.zoneId }),
  deliveryAddress: delivery.address.trim(),
  ...texts({
    deliveryAddressComplement: delivery.addressComplement,
    deliveryPostalCode: delivery.postalCode,
    deliveryCity: delivery.city,
    deliveryInstructions: delivery.instructions,
  }),
});

const discountOf = ({ discountAmount, discountPercent, discountGrantedBy }: OrderSnapshot): OrderDiscount => ({
  ...(discountPercent
    ? { type: "percent", value: discountPercent }
    : { type: "amount", value: round2(discountAmount) }),
  ...(discountGrantedBy ? { grantedBy: discountGrantedBy } : {}),
});

/** The order request of a cart. The same cart always gives the same text, by which a repeated sale is recognised. */
export function buildOrderInput(sale: OrderSnapshot): RegisterOrderInput {
  const { customer, delivery, serviceMode } = sale;
  const loyaltyRedeem = toLoyaltyRedeem(sale.loyalty);

  return {
    applyFormulas: true,
    items: sale.items.map(toRequestLine),
    restaurantId: sale.restaurantId,
    ...texts({ kitchenNote: sale.kitchenNote }),
    ...(sale.discountAmount > 0 ? { discount: discountOf(sale) } : {}),
    ...(loyaltyRedeem ? { loyaltyRedeem } : {}),
    ...(sale.tip > 0 ? { tip: sale.tip } : {}),
    ...(sale.posId ? { posId: sale.posId } : {}),
    ...(customer?.id ? { customerId: customer.id } : {}),
    ...(sale.customerGroupId ? { customerGroupId: sale.customerGroupId } : {}),
    ...texts({
      customerName: customer?.name || sale.guestName,
      customerPhone: customer?.phone,
      customerEmail: customer?.email,
    }),
    serviceMode,
    ...(serviceMode === "DELIVERY" && delivery ? deliveryFields(delivery) : {}),
  };
}
