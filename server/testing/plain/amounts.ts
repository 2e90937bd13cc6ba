import { isRecord } from "@/core/lib/json";

/** What money, percentages and tax rates are called. Whole points, counts and places in a list are no amounts. */
const AMOUNT =
  /^(price|amount|value|tips?|rate|percent|total|subtotal|revenue|cost|delta|balances|discounts|refunded|ht|tva)$|(Price|Override|Amount|Value|Float|Tips|Fees?|Percent|Rates?|Revenue|Ticket|Basket|Sales|Cash|Card|Difference|Refunds|Spent|Cap|Change|Received|MovementsIn|MovementsOut|PerEuro|Per100|Euros|HT|TVA)$/;

/** A list that comes in pages says how long it is. */
const isAmount = (field: string, record: Record<string, unknown>) =>
  AMOUNT.test(field) && !(field === "total" && "totalPages" in record);

/** Every amount as a decimal text, as a server sends it that reckons in decimals. The till reads both. */
export function withAmountTexts(value: unknown, isOfAmount = false): unknown {
  if (typeof value === "number") return isOfAmount ? value.toFixed(2) : value;
  if (Array.isArray(value)) return value.map((entry) => withAmountTexts(entry, isOfAmount));
  if (!isRecord(value)) return value;

  return Object.fromEntries(
    Object.entries(value).map(([field, inner]) => [
      field,
      withAmountTexts(inner, isOfAmount || isAmount(field, value)),
    ]),
  );
}
