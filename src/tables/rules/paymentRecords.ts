import { round2 } from "@/core/lib/money";
import type { SelectedOption } from "@/core/orders/order";
import { optionSummaryText } from "@/core/orders/texts/optionText";
import { currentTime } from "@/core/time/clock";
import type {
  LoyaltyRedeemChoice,
  PaidItem,
  PaymentLeg,
  PaymentSelectionEntry,
  ReceiptStatus,
  TableLine,
  TablePayer,
  TablePaymentRecord,
} from "@/tables/store/tableData";
import { sumOfLegs } from "./money";
import { tipIn } from "./tips";

/** What an unpaid order still costs, read from the server just before it is paid. */
export interface OrderDue {
  id: string;
  /** With the tip. */
  due: number;
  tip: number;
}

/** Who pays a share and collects loyalty on it. */
export interface PayerLoyaltyChoice {
  payer: TablePayer;
  redeem?: LoyaltyRedeemChoice | null;
  /** Names this payer's share of the table. */
  shareKey: string;
}

export const recordOptionList = (options: readonly SelectedOption[] | undefined): NonNullable<PaidItem["options"]> =>
  (options ?? []).map(({ name, price, removed }) => ({
    name,
    price: round2(price),
    ...(removed ? { removed: true as const } : {}),
  }));

const roundedLegs = (legs: readonly PaymentLeg[]): PaymentLeg[] =>
  legs.map((leg) => ({ ...leg, amount: round2(leg.amount) }));

/** A line as a payment record describes it. */
export interface RecordedLine {
  id: string;
  name: string;
  detail?: string;
  options?: PaidItem["options"];
  unitPrice?: number;
}

export const recordedLine = ({ id, name, selectedOptions, price }: TableLine): RecordedLine => ({
  id,
  name,
  detail: optionSummaryText(selectedOptions),
  options: recordOptionList(selectedOptions),
  unitPrice: price,
});

function paidItem({ name, detail, options, unitPrice }: RecordedLine, quantity: number): PaidItem {
  return {
    name,
    quantity,
    ...(detail ? { detail } : {}),
    ...(unitPrice === undefined ? {} : { total: round2(round2(unitPrice) * quantity) }),
    ...(options?.length ? { options } : {}),
  };
}

export interface TablePaymentInput {
  /** Now, unless it is said. */
  time?: Date;
  legs: readonly PaymentLeg[];
  items?: readonly RecordedLine[];
  selection?: readonly PaymentSelectionEntry[];
  receipt?: ReceiptStatus;
  by?: string | null;
  remainingAfter?: number;
  loyalty?: TablePaymentRecord["loyalty"];
}

export function buildTablePaymentRecord({
  time = currentTime(),
  legs,
  items = [],
  selection = [],
  receipt = "off",
  by,
  remainingAfter,
  loyalty,
}: TablePaymentInput): TablePaymentRecord {
  const at = time.toISOString();
  const chosen = selection.filter(({ quantity }) => quantity > 0);

  return {
    id: `${at}-${Math.random().toString(36).slice(2, 8).padEnd(6, "0")}`,
    at,
    legs: roundedLegs(legs),
    items: chosen.flatMap(({ itemId, quantity }) => {
      const line = items.find(({ id }) => id === itemId);
      return line ? [paidItem(line, quantity)] : [];
    }),
    by: by ?? null,
    ...(remainingAfter === undefined ? {} : { remainingAfter: Math.max(0, round2(remainingAfter)) }),
    ...(chosen.length > 0 ? { selection: chosen } : {}),
    receipt,
    ...(loyalty ? { loyalty } : {}),
  };
}

export const recordPaidValue = (record: Pick<TablePaymentRecord, "legs" | "loyalty">): number =>
  round2(sumOfLegs(record.legs) + (record.loyalty?.redeemValue ?? 0));

/** Whether the prices of the items explain what was paid; a table discount, for one, makes them differ. */
export function recordShowsItemPrices(record: Pick<TablePaymentRecord, "legs" | "items">): boolean {
  const totals = record.items.flatMap(({ total }) => (total === undefined ? [] : [total]));
  if (totals.length === 0 || totals.length < record.items.length) return false;
  const paid = sumOfLegs(record.legs) - tipIn(record.legs);
  return Math.abs(totals.reduce((sum, total) => sum + total, 0) - paid) < 0.011;
}
