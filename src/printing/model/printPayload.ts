import type { PaymentLine } from "@/core/payments/paymentDetails";
import type { TaxPart, VatBreakdown } from "@/pricing/vat";
import type { KitchenReceiptCustomization, ReceiptCustomization } from "@/settings/receipts/layouts";

/** One option of a printed line. */
export interface PrintOption {
  name: string;
  /** What one unit of the line costs more. */
  price?: number | null;
  groupName?: string | null;
  /** An ingredient taken out. */
  removed?: boolean;
}

export interface PrintItem {
  name: string;
  quantity: number;
  /** Per unit, options included, before the line's discount; 0 on kitchen tickets. */
  price: number;
  /** `price` without the options that are printed under the line. */
  basePrice?: number;
  taxRate?: number;
  taxParts?: TaxPart[];
  /** Bill lines may hold plain texts. */
  options?: Array<PrintOption | string>;
  note?: string;
  /** On labels, where the ticket as a whole has no number. */
  orderNumber?: string;
  allergens?: string[];
  /** What the whole line loses. */
  lineDiscount?: { label: string; amount: number };
}

export interface PrintRestaurant {
  name?: string;
  address?: string;
  phone?: string;
  siret?: string;
  tvaNumber?: string;
  taxIdLabel?: string;
}

/** A part payment at a table. */
export interface PaymentSlip {
  tableName: string;
  method: string;
  amount: number;
  paidBefore: number;
  remaining: number;
}

/** A line of a bill; its price is that of one, after the line's discount. */
export interface BillLine extends Pick<
  PrintItem,
  "name" | "quantity" | "price" | "taxRate" | "taxParts" | "options" | "note" | "lineDiscount"
> {
  /** What all of it costs after its deals, which belong to the VAT of these dishes alone. */
  worth?: number | undefined;
}

export interface Bill {
  tableName: string;
  items: readonly BillLine[];
  total: number;
  /** What the table has paid of it without choosing dishes, or by a credit note. */
  alreadyPaid?: number;
  covers?: number | null;
  orderNumbers?: readonly string[];
  date: string;
}

export type KitchenChangeKind = "MODIFICATION" | "ANNULATION";

export interface PrintedMovement {
  type: string;
  amount: number;
  reason: string;
  createdAt: string;
}

export interface PrintedSalesLine {
  label: string;
  amount: number;
  emphasis?: boolean;
}

/** What X and Z reports add. */
export interface ReportPayloadFields {
  reportType?: "X" | "Z";
  title?: string;
  openedAt?: string;
  closedAt?: string;
  reportedAt?: string;
  zLevel?: string;
  zNumber?: number;
  periodKey?: string;
  closureId?: string;
  fiscalHash?: string;
  previousClosureHash?: string;
  totalRevenue?: number;
  totalCash?: number;
  totalCard?: number;
  totalOrders?: number;
  totalTips?: number;
  totalMovementsIn?: number;
  totalMovementsOut?: number;
  expectedCash?: number;
  openingFloat?: number;
  closingFloat?: number;
  cashDifference?: number;
  cashMovements?: PrintedMovement[];
  salesLines?: PrintedSalesLine[];
  grandTotalRevenue?: number;
  grandTotalCash?: number;
  grandTotalCard?: number;
  grandTotalOrders?: number;
  grandTotalRefunds?: number;
}

/**
 * Everything one print says. The desktop shell gets it as it is; elsewhere the till renders it itself.
 * At most one of the kind flags is set; without any it is a detailed customer receipt.
 */
export interface PrintPayload extends ReportPayloadFields {
  isPaymentReceipt?: boolean;
  isKitchenReceipt?: boolean;
  isXReport?: boolean;
  isZReport?: boolean;
  /** The summary receipt. */
  isSimplified?: boolean;
  isBill?: boolean;

  orderNumber: string;
  orderNumbers?: string[];
  tableName?: string;
  items: PrintItem[];
  itemCount?: number;
  /** Without VAT. */
  subtotal?: number;
  tax?: number;
  /** With VAT and the delivery fee, without the tip. */
  total: number;
  /** On a bill, or of an order that was changed since: what was paid of the total before. */
  alreadyPaid?: number;
  date: string;
  /** Of the restaurant, whose hour the paper shows. */
  timeZone?: string;
  paymentMethod?: string;
  paymentLines?: Array<{ method: PaymentLine["method"] | (string & {}); amount: number }>;
  fiscalNumber?: number | string | null;
  cashReceived?: number;
  cashChange?: number;
  tip?: number;
  deliveryFee?: number;
  groupDiscount?: { name: string; percent: number | null; amount: number };
  discountAmount?: number;
  discountType?: string | null;
  discountValue?: number | null;
  promoDiscount?: { code: string | null; amount: number };
  loyaltyDiscount?: { label: string; amount: number };
  loyaltyBalanceLine?: string;
  tvaBreakdown?: VatBreakdown;
  covers?: number;

  /** A layout may be partial: the rest comes from the defaults. */
  receiptCustomization?: Partial<ReceiptCustomization>;
  kitchenReceiptCustomization?: Partial<KitchenReceiptCustomization>;
  restaurant?: PrintRestaurant;

  isDuplicate?: boolean;
  /** Of a kitchen ticket: another till may have printed the first. */
  mayBeDuplicate?: boolean;
  /** Of a kitchen ticket: the zone whose own printer did not answer. */
  standsInFor?: string;
  isTraining?: boolean;
  isOfflineProvisional?: boolean;
  /** Paid items at a table that stays open: no fiscal ticket yet. */
  nonFiscalPaymentSlip?: boolean;

  sourceLabel?: string;
  serviceLabel?: string;
  kitchenNote?: string;
  /** The target printer prints one label per item. */
  labelPerItem?: boolean;
  isKitchenCancellation?: boolean;
  cancelReason?: string;
  isKitchenModification?: boolean;
  kitchenChangeKinds?: KitchenChangeKind[];

  paymentReceipt?: PaymentSlip;

  printerPath?: string;
  currency?: string;
}
