import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { asText } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import type { Order, OrderItem, OrderItemOption } from "@/core/orders/order";
import { optionText } from "@/core/orders/texts/optionText";
import { optionGroupName } from "@/core/orders/texts/saidOptions";
import { formatLoyaltyResult } from "@/core/payments/loyaltyText";
import type { RestaurantInfo } from "@/core/session/user";
import { currencySymbol, tr } from "@/i18n";
import type { VatTotals } from "@/pricing/vat";
import type { ReceiptCustomization } from "@/settings/receipts/layouts";
import { itemBasePrice } from "../../model/itemBasePrice";
import {
  loyaltyDiscountLabel,
  orderLoyaltyDiscount,
  orderVat,
  type ReceiptOrder,
  receiptItem,
  withTipApart,
} from "../../model/orderAmounts";
import { orderSourceBadge, serviceModeBadge } from "../../model/orderBadges";
import type { PrintItem, PrintPayload } from "../../model/printPayload";
import { resolveReceiptTip } from "../../model/receiptTip";
import { formatReceiptDate, formatReceiptTime } from "../receiptTimes";
import { plainAmount } from "../templates/shared";
import {
  escapeHtml,
  htmlAmount,
  htmlLine,
  htmlRow,
  htmlTable,
  type ReceiptLayout,
  receiptHtmlDocument,
  receiptHtmlFooter,
  receiptHtmlHeader,
  receiptLayout,
  SEPARATOR,
} from "./htmlDocument";

function paidBy(method: string): string {
  const labels: Readonly<Record<string, string>> = {
    CASH: tr("Especes"),
    CARD: tr("Carte bancaire"),
    COUNTER: tr("Terminal"),
    MEAL_VOUCHER: tr("Ticket restaurant"),
    CREDIT_NOTE: tr("Avoir"),
    MIXED: tr("Paiement mixte"),
  };

  return escapeHtml(tr("Paye par : {{p0}}", { p0: Object.hasOwn(labels, method) ? labels[method] : method }));
}

const frenchNumber = new Intl.NumberFormat("fr-FR", { minimumFractionDigits: 2, maximumFractionDigits: 2 });

export const optionPriceText = (value: unknown): string =>
  typeof value === "number" && Number.isFinite(value) && value > 0
    ? `+${frenchNumber.format(value)} ${currencySymbol()}`
    : "";

export interface HtmlOptionRow {
  groupName: string;
  name: string;
  priceText: string;
}

export const htmlOptionRows = (options: readonly OrderItemOption[] | null | undefined, quantity = 1): HtmlOptionRow[] =>
  (options ?? []).map(({ groupName, name, price, removed }) => ({
    groupName: removed ? "" : optionGroupName(groupName),
    name: optionText({ name, removed }),
    priceText: optionPriceText(price * quantity),
  }));

export const htmlItemLine = (name: string, amount = ""): string =>
  `<div class="item-line"><span>${escapeHtml(name)}</span>${amount ? `<span class="amount">${escapeHtml(amount)}</span>` : ""}</div>`;

export const htmlOptions = (rows: readonly HtmlOptionRow[]): string =>
  rows
    .map(
      ({ groupName, name, priceText }) =>
        `${groupName ? `<div class="group">${escapeHtml(groupName)}</div>` : ""}${name ? htmlItemLine(name, priceText) : ""}`,
    )
    .join("");

const htmlDetails = (html: string): string => (html ? `<div class="details">${html}</div>` : "");

/** "Offert" is a word of the till; any other label is a number or the name of a formula. */
export const htmlLineDiscount = (discount: PrintItem["lineDiscount"]): string =>
  discount && discount.amount > 0
    ? htmlItemLine(
        tr("Remise {{p0}}", { p0: tr(discount.label) }),
        `-${plainAmount(discount.amount)}${currencySymbol()}`,
      )
    : "";

/** The amount is that of the line before what its options add and its discount takes off, which follow it. */
export function receiptHtmlItem(item: OrderItem, customization: ReceiptLayout): string {
  const { showItemOptions, showItemNotes } = receiptLayout(customization);
  const { price, lineDiscount, note } = receiptItem(item);
  const { name, quantity, options = [] } = item;
  const showOptions = showItemOptions && options.length > 0;
  const amount = round2((showOptions ? itemBasePrice(price, options) : price) * quantity);
  const details = [
    showOptions ? htmlOptions(htmlOptionRows(options, quantity)) : "",
    showItemNotes !== false && note ? `<div>* ${escapeHtml(note)}</div>` : "",
    htmlLineDiscount(lineDiscount),
  ];

  return `<div class="item"><div class="item-line"><span>${quantity}x ${escapeHtml(name)}</span><span class="amount">${htmlAmount(amount)}</span></div>${htmlDetails(details.join(""))}</div>`;
}

export interface ReceiptHtmlOptions {
  isDuplicate?: boolean;
  isTraining?: boolean;
  nonFiscalPaymentSlip?: boolean;
  /** Off for an order that is not the one just sold: the cart's tip belongs to another. The till always has it off. */
  fallbackToCartTip?: boolean;
}

const trainingMark = () =>
  htmlLine("bold", tr("*** FORMATION ***")) + htmlLine("", tr("Ticket non fiscal - aucune vente enregistree"));

const slipMark = () =>
  htmlLine("bold", tr("JUSTIFICATIF DE PAIEMENT")) +
  htmlLine("", tr("Ticket non fiscal - ticket de caisse remis a la cloture de la table"));

function marks({ isDuplicate, isTraining, nonFiscalPaymentSlip }: ReceiptHtmlOptions): string {
  const duplicate = isDuplicate ? htmlLine("bold s14 muted", tr("*** DUPLICATA ***")) : "";
  if (isTraining) return duplicate + trainingMark();
  return nonFiscalPaymentSlip ? duplicate + slipMark() : duplicate;
}

function adjustmentRows(order: Order): string[] {
  const { customerGroupName, groupDiscountPercent, groupDiscountAmount, discountType, discountValue, promoCode } =
    order;
  const takeOff = (label: string, amount: number | null | undefined) =>
    amount && amount > 0 ? htmlRow(escapeHtml(label), `-${htmlAmount(amount)}`) : "";
  const percent = typeof groupDiscountPercent === "number" ? ` -${round2(groupDiscountPercent)}%` : "";
  const loyalty = orderLoyaltyDiscount(order);

  return [
    customerGroupName
      ? takeOff(tr("dont remise {{p0}}", { p0: `${customerGroupName}${percent}` }), groupDiscountAmount)
      : "",
    takeOff(
      discountType === "percent" && typeof discountValue === "number"
        ? tr("Remise ({{p0}}%)", { p0: round2(discountValue) })
        : tr("Remise"),
      order.discountAmount,
    ),
    takeOff(`${tr("Code promo")}${promoCode ? ` ${promoCode}` : ""}`, order.promoDiscountAmount),
    loyalty ? takeOff(loyaltyDiscountLabel(loyalty), loyalty.amount) : "",
    order.deliveryFee ? htmlRow(tr("Frais de livraison"), htmlAmount(order.deliveryFee)) : "",
  ];
}

export function htmlVatRows({ subtotal, tax, tvaBreakdown }: VatTotals, showBreakdown = true): string[] {
  const rates = showBreakdown ? Object.entries(tvaBreakdown) : [];

  return [
    htmlRow(tr("Sous-total HT"), htmlAmount(subtotal)),
    htmlRow(tr("TVA"), htmlAmount(tax)),
    ...rates.map(([rate, { ht, tva }]) =>
      htmlRow(
        `${tr("TVA")} ${escapeHtml(rate)}% <span class="muted">${htmlAmount(ht)} ${tr("HT")}</span>`,
        htmlAmount(tva),
        "s11",
      ),
    ),
  ];
}

const leftRow = ({ leftToPay }: ReceiptOrder): string =>
  leftToPay ? htmlTable(htmlRow(tr("RESTE À PAYER"), htmlAmount(leftToPay), "total")) : "";

/** An order names the way in which its rest was paid; its parts tell of what was taken before. */
const methodOf = ({ paymentMethod, paymentLines = [] }: ReceiptOrder): string | null =>
  new Set(paymentLines.map(({ method }) => method)).size > 1 ? "MIXED" : paymentMethod;

function payment(order: ReceiptOrder): string {
  const { cashReceived, cashChange } = order;
  const paymentMethod = methodOf(order);
  if (!paymentMethod) return leftRow(order);

  const tendered = paymentMethod === "CASH" && cashReceived !== null && cashReceived !== undefined;

  return (
    htmlLine("gap", paidBy(paymentMethod)) +
    (tendered
      ? htmlTable(
          htmlRow(tr("Recu"), htmlAmount(cashReceived), "s11"),
          htmlRow(tr("Rendu"), htmlAmount(cashChange ?? 0), "s11"),
        )
      : "") +
    leftRow(order)
  );
}

export const orderOriginLabels = (order: Partial<Order>) => ({
  source: tr(orderSourceBadge(order.source, order.kioskName, asText(order.externalDeliveryOrder?.source)).label),
  service: tr(serviceModeBadge(order.serviceMode, order.paymentMethod).label),
});

/** The orders of a table: whoever comes back with its paper is found by them. */
export const ordersOfTable = (numbers: readonly string[]): string =>
  numbers.length > 0
    ? htmlLine("", `${numbers.length > 1 ? tr("Commandes") : tr("Commande")} : ${escapeHtml(numbers.join(", "))}`)
    : "";

const numberBlock = (order: ReceiptOrder, look: string): string =>
  order.table
    ? htmlLine(look, escapeHtml(`${tr("Table")} ${order.table.name}`)) + ordersOfTable(order.table.orderNumbers)
    : htmlLine(look, `N° ${escapeHtml(getDisplayOrderNumber(order))}`);

export function receiptHtmlBody(
  order: ReceiptOrder,
  restaurant: RestaurantInfo | null | undefined,
  customization: ReceiptLayout,
  options: ReceiptHtmlOptions = {},
): string {
  const layout = receiptLayout(customization);
  const createdAt = new Date(order.createdAt);
  const { source, service } = orderOriginLabels(order);
  const tip = resolveReceiptTip(order, options.fallbackToCartTip !== false);

  return [
    marks(options),
    receiptHtmlHeader(restaurant, layout),
    numberBlock(order, "bold s20"),
    htmlLine("", `${formatReceiptDate(createdAt)} ${formatReceiptTime(createdAt, layout.timeFormat)}`),
    htmlLine("s11", escapeHtml(`${source} · ${service}`)),
    SEPARATOR,
    ...order.items.map((item) => receiptHtmlItem(item, layout)),
    SEPARATOR,
    htmlTable(...adjustmentRows(order), ...htmlVatRows(orderVat(order), layout.showVatBreakdown)),
    SEPARATOR,
    htmlTable(
      htmlRow(tr("TOTAL TTC"), htmlAmount(withTipApart(order).totalAmount), "total"),
      tip > 0 ? htmlRow(tr("Pourboire"), htmlAmount(tip)) : "",
    ),
    options.isDuplicate ? "" : htmlLine("bold gap", escapeHtml(formatLoyaltyResult(order.loyaltyBalance))),
    payment(order),
    layout.showFiscalNumber && order.fiscalNumber !== null && order.fiscalNumber !== undefined
      ? htmlLine("s10 light", escapeHtml(tr("N° fiscal : {{p0}}", { p0: order.fiscalNumber })))
      : "",
    receiptHtmlFooter(layout),
  ].join("");
}

/**
 * The whole page of one receipt. Only tests ask for it: the till puts its pages together from the bodies, and the
 * settings draw the paper's own lines.
 */
export const receiptHtmlPage = (
  order: ReceiptOrder,
  restaurant: RestaurantInfo | null | undefined,
  layout: ReceiptLayout,
): string => receiptHtmlDocument(receiptHtmlBody(order, restaurant, layout), layout);

function summaryMarks({
  isTraining,
  isOfflineProvisional,
}: Pick<PrintPayload, "isTraining" | "isOfflineProvisional">): string {
  if (isTraining) return trainingMark();

  return isOfflineProvisional
    ? htmlLine("bold", tr("TICKET PROVISOIRE - HORS LIGNE")) + htmlLine("", tr("N° fiscal attribue a la transmission"))
    : "";
}

/** The summary receipt for the browser's own print dialogue. */
export function summaryReceiptHtml(
  order: ReceiptOrder,
  restaurant: RestaurantInfo | null,
  layout: ReceiptCustomization,
  marks: Pick<PrintPayload, "isTraining" | "isOfflineProvisional">,
): string {
  const createdAt = new Date(order.createdAt);
  const { fiscalNumber } = order;
  const paymentMethod = methodOf(order);
  const hasFiscalNumber = layout.showFiscalNumber && fiscalNumber !== null && fiscalNumber !== undefined;

  return [
    summaryMarks(marks),
    receiptHtmlHeader(restaurant, layout),
    htmlLine("", `${formatReceiptDate(createdAt)} ${formatReceiptTime(createdAt, layout.timeFormat)}`),
    htmlLine("bold s22 gap", `${plainAmount(withTipApart(order).totalAmount)} ${escapeHtml(currencySymbol())}`),
    numberBlock(order, ""),
    htmlLine("bold", escapeHtml(formatLoyaltyResult(order.loyaltyBalance))),
    paymentMethod ? htmlLine("", paidBy(paymentMethod)) : "",
    leftRow(order),
    hasFiscalNumber ? htmlLine("s10 light", escapeHtml(tr("N° fiscal : {{p0}}", { p0: fiscalNumber }))) : "",
    receiptHtmlFooter(layout),
  ].join("");
}
