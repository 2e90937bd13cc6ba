import type { CustomerDisplayMode } from "@/core/display/displayMessages";
import { asList, isRecord } from "@/core/lib/json";
import type { Product } from "@/core/menu/menu";
import { applyDiscount } from "@/core/orders/discount";
import type { LineDiscount } from "@/core/orders/order";
import { optionText } from "@/core/orders/texts/optionText";
import { tr } from "@/i18n";
import { type DisplayPrompt, parseDisplayStep } from "@/register/display/displaySteps";

/** One line of the cart as the customer sees it. */
export interface CustomerDisplayItem {
  cartId: string;
  name: string;
  /** Of one unit with its options, after the line's own discount. */
  price: number;
  /** The unit price that the discount replaced. */
  fullPrice?: number;
  quantity: number;
  optionsLabel?: string;
  image?: string;
  addedByCustomer?: true;
}

export interface CustomerDisplayState {
  items: CustomerDisplayItem[];
  total: number;
  mode: CustomerDisplayMode;
  subtotal?: number;
  formulas?: Array<{ name: string; saving: number }>;
  groupDiscount?: number;
  discount?: number;
  tip?: number;
  deliveryFee?: number;
  /** What a credit note already pays. */
  creditNote?: number;
  loyaltyDiscount?: number;
  loyaltyRewardName?: string;
  prompt?: DisplayPrompt;
  /** Thanks the customer after a sale; only an empty cart has it. */
  loyaltyMessage?: string;
}

export interface DisplayCatalogCategory {
  id: string;
  name: string;
  items: Product[];
}

export const EMPTY_DISPLAY_STATE: CustomerDisplayState = { items: [], total: 0, mode: "display" };

const positiveAmount = (value: unknown): value is number =>
  typeof value === "number" && Number.isFinite(value) && value > 0;

const filledText = (value: unknown): string | undefined =>
  typeof value === "string" && value.trim() ? value.trim() : undefined;

/** The names of a line's options, as one text. */
export function displayOptionsLabel(options: unknown): string | undefined {
  const names = asList(options).flatMap((option) =>
    isRecord(option) && typeof option.name === "string" && option.name.trim() !== ""
      ? [optionText({ name: option.name, removed: option.removed === true })]
      : [],
  );

  return names.length > 0 ? names.join(", ") : undefined;
}

type TillLine = Record<string, unknown> & Pick<CustomerDisplayItem, "cartId" | "name" | "price" | "quantity">;

const isCustomerDisplayItem = (value: unknown): value is TillLine =>
  isRecord(value) &&
  typeof value.cartId === "string" &&
  typeof value.name === "string" &&
  typeof value.price === "number" &&
  typeof value.quantity === "number";

const isLineDiscount = (value: unknown): value is LineDiscount =>
  isRecord(value) && typeof value.type === "string" && typeof value.value === "number";

export function toCustomerDisplayItem(line: TillLine): CustomerDisplayItem {
  const { cartId, name, quantity, image, lineDiscount } = line;
  const optionsLabel = displayOptionsLabel(line.selectedOptions);
  const price = isLineDiscount(lineDiscount) ? applyDiscount(line.price, lineDiscount) : line.price;

  return {
    cartId,
    name,
    price,
    quantity,
    ...(price < line.price ? { fullPrice: line.price } : {}),
    ...(optionsLabel ? { optionsLabel } : {}),
    ...(typeof image === "string" && image !== "" ? { image } : {}),
    ...(line.addedBy === "customer" ? { addedByCustomer: true } : {}),
  };
}

const AMOUNTS = ["subtotal", "groupDiscount", "discount", "tip", "deliveryFee", "creditNote"] as const;

function normalizeFormulas(value: unknown): Pick<CustomerDisplayState, "formulas"> {
  const formulas = asList(value).flatMap((formula) =>
    isRecord(formula) && typeof formula.name === "string" && positiveAmount(formula.saving)
      ? [{ name: formula.name, saving: formula.saving }]
      : [],
  );

  return formulas.length > 0 ? { formulas } : {};
}

function normalizeLoyalty({
  loyaltyDiscount,
  loyaltyRewardName,
}: Record<string, unknown>): Pick<CustomerDisplayState, "loyaltyDiscount" | "loyaltyRewardName"> {
  if (!positiveAmount(loyaltyDiscount)) return {};
  const name = filledText(loyaltyRewardName);
  return { loyaltyDiscount, ...(name ? { loyaltyRewardName: name } : {}) };
}

/** The cart as the till sent it; undefined for what is no cart. */
export function normalizeDisplayState(payload: unknown): CustomerDisplayState | undefined {
  if (!isRecord(payload)) return undefined;

  const items = asList(payload.items).filter(isCustomerDisplayItem).map(toCustomerDisplayItem);
  const state: CustomerDisplayState = {
    items,
    total: typeof payload.total === "number" ? payload.total : 0,
    mode: payload.mode === "interactive" ? "interactive" : "display",
  };
  const loyaltyMessage = filledText(payload.loyaltyMessage);
  if (items.length === 0 && loyaltyMessage) return { ...state, loyaltyMessage };

  for (const field of AMOUNTS) {
    const amount = payload[field];
    if (positiveAmount(amount)) state[field] = amount;
  }

  const prompt = items.length > 0 ? parseDisplayStep(payload.prompt) : undefined;

  return {
    ...state,
    ...normalizeFormulas(payload.formulas),
    ...normalizeLoyalty(payload),
    ...(prompt ? { prompt } : {}),
  };
}

const isCatalogCategory = (value: unknown): value is DisplayCatalogCategory =>
  isRecord(value) && typeof value.id === "string" && typeof value.name === "string" && Array.isArray(value.items);

/** The menu that the customer may order from; undefined for a message about another matter. */
export const parseCatalogMessage = (message: unknown): DisplayCatalogCategory[] | undefined =>
  isRecord(message) && message.kind === "catalog" && Array.isArray(message.categories)
    ? message.categories.filter(isCatalogCategory)
    : undefined;

type Lines = readonly CustomerDisplayItem[];

/** The last line that is new, or whose quantity or options changed. */
export function findChangedLine(previous: Lines, items: Lines): string | undefined {
  const known = new Map(previous.map((line) => [line.cartId, line]));

  return items.findLast(({ cartId, quantity, optionsLabel = "" }) => {
    const before = known.get(cartId);
    return !before || before.quantity !== quantity || (before.optionsLabel ?? "") !== optionsLabel;
  })?.cartId;
}

/** The last line of which there is more than before. */
export function findGrownLine(previous: Lines, items: Lines): CustomerDisplayItem | undefined {
  const quantities = new Map(previous.map(({ cartId, quantity }) => [cartId, quantity]));
  return items.findLast(({ cartId, quantity }) => quantity > (quantities.get(cartId) ?? 0));
}

export interface SummaryLine {
  label: string;
  /** Below zero for what is taken off. */
  amount: number;
}

/** How the subtotal becomes the total; empty when nothing was added or taken off. */
export function displaySummaryLines({
  subtotal,
  formulas = [],
  groupDiscount,
  discount,
  loyaltyDiscount,
  loyaltyRewardName,
  tip,
  deliveryFee,
  creditNote,
}: CustomerDisplayState): SummaryLine[] {
  if (subtotal === undefined) return [];

  const lines: SummaryLine[] = formulas.map(({ name, saving }) => ({
    label: tr("Formule {{p0}}", { p0: name }),
    amount: -saving,
  }));

  if (groupDiscount) lines.push({ label: tr("Remise client"), amount: -groupDiscount });
  if (discount) lines.push({ label: tr("Remise"), amount: -discount });
  if (loyaltyDiscount)
    lines.push({
      label: loyaltyRewardName ? tr("Offert : {{p0}}", { p0: loyaltyRewardName }) : tr("Fidélité"),
      amount: -loyaltyDiscount,
    });
  if (tip) lines.push({ label: tr("Pourboire"), amount: tip });
  if (deliveryFee) lines.push({ label: tr("Frais de livraison"), amount: deliveryFee });
  if (creditNote) lines.push({ label: tr("Avoir"), amount: -creditNote });
  return lines.length > 0 ? [{ label: tr("Sous-total"), amount: subtotal }, ...lines] : [];
}
