import { tr } from "@/i18n";
import { applyDiscount, type SentDiscount, sentDiscount } from "../discount";
import {
  type AppliedFormula,
  CUSTOM_ITEM_PREFIX,
  type LineDiscount,
  type OrderDiscount,
  type SelectedOption,
  type ServiceMode,
} from "../order";

/** What an order request says of a loyalty use: the server prices it. */
export interface LoyaltyRedeem {
  phone: string;
  points: number;
  rewardId?: string;
}

export interface ComboChoice {
  stepId: string;
  productId: string;
  selectedOptions?: SelectedOption[];
}

/** One line of an order request, as the cart or the table describes it. */
export interface RequestLine {
  menuItemId: string;
  name?: string;
  /** The unit price at the till, before the line's discount. */
  price?: number;
  quantity: number;
  selectedOptions?: SelectedOption[];
  comboMenuId?: string;
  comboSelections?: ComboChoice[];
  lineDiscount?: LineDiscount | null;
  isHeld?: boolean;
  holdDelayMinutes?: number | null;
  /** The delay that it had ends: it waits until it is called for. */
  waitsForCall?: boolean;
  courseNumber?: number | null;
  note?: string;
  /** For a sale made offline: the VAT rate and the deal that the till applied to the line. */
  soldOffline?: { taxRate?: number; formula?: AppliedFormula };
}

/** The shared-floor-plan session that an order belongs to. */
export interface OrderTable {
  id: string;
  openedAt: string;
  deviceId: string;
  covers?: number | null;
}

/** An order as the register, the table screens and the offline queue describe it. */
export interface RegisterOrderInput {
  restaurantId: string;
  items: RequestLine[];
  kitchenNote?: string;
  discount?: OrderDiscount;
  applyFormulas?: boolean;
  externalTableBillId?: string;
  /** What the table is called: the shared plan does not know every table. */
  tableName?: string;
  table?: OrderTable;
  loyaltyRedeem?: LoyaltyRedeem;
  tip?: number;
  posId?: string;
  customerId?: string;
  customerGroupId?: string;
  customerName?: string;
  customerPhone?: string;
  customerEmail?: string;
  serviceMode?: ServiceMode;
  idempotencyKey?: string;
  /** When the till showed what the order costs, and how much that was. */
  pricedAt?: string;
  shownTotal?: number;
  paymentDeferred?: boolean;
  deferReason?: string;
  offlineCreatedAt?: string;
  /** Who made the offline sale. */
  offlineUserId?: string;
  deliveryZoneId?: string;
  deliveryAddress?: string;
  deliveryAddressComplement?: string;
  deliveryPostalCode?: string;
  deliveryCity?: string;
  deliveryInstructions?: string;
}

/** An option as it is sent: the server knows its price and group. */
export interface SentOption {
  id: string;
  name: string;
  removed?: true;
  subOptions?: SentSubOption[];
}

interface SentSubOption {
  id: string;
  /** Of one that is left out, "Sans …". */
  name: string;
  /** What is left out and what is chosen further down both count in the price. */
  ours?: { removed?: true; subOptions?: SentSubOption[] };
}

interface LineTail {
  isHeld?: true;
  holdDelayMinutes?: number;
  courseNumber?: number;
  note?: string;
  ours?: { waitsForCall?: true };
}

export interface SentItem extends LineTail {
  productId: string;
  quantity: number;
  selectedOptions?: SentOption[];
  comboMenuId?: string;
  comboSelections?: Array<{ stepId: string; productId: string; selectedOptions?: SentOption[] }>;
  lineDiscount?: SentDiscount;
  ours?: LineTail["ours"] & {
    /** What the customer was told: the server holds to it for some minutes after a menu or an offer has ended. */
    shownPrice?: number;
    /** The customer of an offline sale has paid and gone: this is what it was sold at. */
    offline?: { name: string; price: number; taxRate?: number; formula?: AppliedFormula };
  };
}

export interface SentCustomItem extends LineTail {
  name: string;
  /** After its discount, which is not sent. */
  price: number;
  quantity: number;
}

type OurField = "tableName" | "pricedAt" | "shownTotal" | "offlineUserId";

/** The body of POST /api/orders. */
export interface CreateOrderPayload extends Omit<
  RegisterOrderInput,
  "items" | "discount" | "paymentDeferred" | "applyFormulas" | OurField
> {
  items: SentItem[];
  customItems?: SentCustomItem[];
  discount?: SentDiscount<OrderDiscount["type"]>;
  applyFormulas?: true;
  paymentDeferred?: true;
  ours?: Pick<RegisterOrderInput, OurField>;
}

const DELIVERY_FIELDS = [
  "deliveryZoneId",
  "deliveryAddress",
  "deliveryAddressComplement",
  "deliveryPostalCode",
  "deliveryCity",
  "deliveryInstructions",
] as const;

type DeliveryField = (typeof DELIVERY_FIELDS)[number];

/** The body of PATCH /api/orders/{id}/full-edit. */
export type OrderEditPayload = Pick<
  CreateOrderPayload,
  "items" | "customItems" | "discount" | "applyFormulas" | "serviceMode" | DeliveryField
> & { tip: number };

const NOTE_LENGTH = 200;
const DEFER_REASON_LENGTH = 120;

/** Leaves out what is absent, empty, zero or false. */
function whenSet<T extends object>(fields: T): Partial<T> {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => Boolean(value))) as Partial<T>;
}

/** What only our back end knows, if there is any. */
const withOurs = <T extends object>(ours: T): { ours?: T } => (Object.keys(ours).length > 0 ? { ours } : {});

const choicesIn = ({ removed, subOptions }: SelectedOption): NonNullable<SentSubOption["ours"]> => ({
  ...(removed ? { removed: true } : {}),
  ...(subOptions?.length ? { subOptions: subOptions.map(sentSubOption) } : {}),
});

function sentSubOption(option: SelectedOption): SentSubOption {
  return { id: option.id, name: option.name, ...withOurs(choicesIn(option)) };
}

const sentOption = (option: SelectedOption): SentOption => ({
  id: option.id,
  name: option.name,
  ...choicesIn(option),
});

const sentOptions = (options: SelectedOption[] | undefined) =>
  options?.length ? { selectedOptions: options.map(sentOption) } : {};

const lineTail = (line: RequestLine): LineTail =>
  whenSet({
    isHeld: line.isHeld ? (true as const) : undefined,
    holdDelayMinutes: line.isHeld ? (line.holdDelayMinutes ?? 0) : 0,
    courseNumber: line.courseNumber ?? 0,
    note: line.note?.trim().slice(0, NOTE_LENGTH),
  }) as LineTail;

const waitSaid = ({ isHeld, waitsForCall }: RequestLine): LineTail["ours"] =>
  isHeld && waitsForCall ? { waitsForCall: true } : {};

const sentCustomItem = (line: RequestLine): SentCustomItem => ({
  name: line.name ?? tr("Article divers"),
  price: applyDiscount(line.price ?? 0, line.lineDiscount),
  quantity: line.quantity,
  ...lineTail(line),
  ...withOurs({ ...waitSaid(line) }),
});

const priceSaid = ({ name = "", price, soldOffline }: RequestLine, isOffline: boolean): SentItem["ours"] => {
  if (price === undefined) return {};
  return isOffline ? { offline: { name, price, ...soldOffline } } : { shownPrice: price };
};

function sentItem(line: RequestLine, isOffline: boolean): SentItem {
  const discount = line.lineDiscount ? { lineDiscount: sentDiscount(line.lineDiscount) } : {};
  const choices = line.comboMenuId
    ? {
        comboMenuId: line.comboMenuId,
        comboSelections: (line.comboSelections ?? []).map(({ stepId, productId, selectedOptions }) => ({
          stepId,
          productId,
          ...sentOptions(selectedOptions),
        })),
      }
    : sentOptions(line.selectedOptions);

  return {
    productId: line.menuItemId,
    quantity: line.quantity,
    ...choices,
    ...discount,
    ...lineTail(line),
    ...withOurs({ ...priceSaid(line, isOffline), ...waitSaid(line) }),
  };
}

const isCustomLine = (line: RequestLine): boolean => line.menuItemId.startsWith(CUSTOM_ITEM_PREFIX);

export function buildCreateOrderPayload(input: RegisterOrderInput): CreateOrderPayload {
  const customItems = input.items.filter(isCustomLine).map(sentCustomItem);
  const deferReason = input.deferReason?.trim().slice(0, DEFER_REASON_LENGTH);

  return {
    restaurantId: input.restaurantId,
    items: input.items
      .filter((line) => !isCustomLine(line))
      .map((line) => sentItem(line, input.offlineCreatedAt !== undefined)),
    ...(customItems.length > 0 ? { customItems } : {}),
    ...whenSet({
      kitchenNote: input.kitchenNote,
      discount: input.discount && sentDiscount(input.discount),
      applyFormulas: input.applyFormulas ? (true as const) : undefined,
      externalTableBillId: input.externalTableBillId,
      table: input.table,
      loyaltyRedeem: input.loyaltyRedeem && input.loyaltyRedeem.points > 0 ? input.loyaltyRedeem : undefined,
      tip: input.tip,
      posId: input.posId,
      customerId: input.customerId,
      customerGroupId: input.customerGroupId,
      customerName: input.customerName,
      customerPhone: input.customerPhone,
      customerEmail: input.customerEmail,
      serviceMode: input.serviceMode,
      idempotencyKey: input.idempotencyKey,
      paymentDeferred: input.paymentDeferred ? (true as const) : undefined,
      deferReason: input.paymentDeferred ? deferReason : undefined,
      offlineCreatedAt: input.offlineCreatedAt,
      deliveryZoneId: input.deliveryZoneId,
      deliveryAddress: input.deliveryAddress,
      deliveryAddressComplement: input.deliveryAddressComplement,
      deliveryPostalCode: input.deliveryPostalCode,
      deliveryCity: input.deliveryCity,
      deliveryInstructions: input.deliveryInstructions,
    }),
    ...withOurs(
      whenSet({
        tableName: input.tableName,
        pricedAt: input.pricedAt,
        shownTotal: input.shownTotal,
        offlineUserId: input.offlineUserId,
      }),
    ),
  };
}

/** An edit keeps the order's restaurant, customer, note, table and loyalty use as they are. */
export function buildOrderEditPayload(input: RegisterOrderInput): OrderEditPayload {
  const { items, customItems, discount, tip, applyFormulas, serviceMode, ...rest } = buildCreateOrderPayload(input);

  return {
    items,
    ...(customItems ? { customItems } : {}),
    tip: tip ?? 0,
    ...whenSet({ discount, applyFormulas, serviceMode }),
    // A plain server may refuse a null. Our back end takes an address whole: the door code of the former one does not
    // stay.
    ...(rest.deliveryAddress ? whenSet(Object.fromEntries(DELIVERY_FIELDS.map((field) => [field, rest[field]]))) : {}),
  };
}
