import { asList, asRecord, isRecord, type JsonRecord, toNumber } from "@/core/lib/json";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { readTiers } from "@/core/menu/normalizeProduct";
import { dateLocale } from "@/i18n";
import type { StockRecord } from "../stock/records";

/** Language code → what is said in it. French is in the record's own fields. */
export type Translations = Record<string, { name?: string | null; description?: string | null }>;

export interface CategoryRef {
  id: string;
  name: string;
}

/** A product as the back office edits it. */
export interface AdminProduct {
  id: string;
  name: string;
  description: string | null;
  price: number;
  vatRate: number;
  image: string | null;
  category: CategoryRef | null;
  categoryId: string;
  active: boolean;
  order: number;
  allergens: string[];
  optionGroups: CategoryRef[];
  pricingType: "UNIT" | "WEIGHT";
  takeawayPrice: number | null;
  promoPrice: number | null;
  happyHourPrice: number | null;
  isVegetarian: boolean;
  isVegan: boolean;
  isGlutenFree: boolean;
  isSpicy: boolean;
  isNew: boolean;
  isPopular: boolean;
  isPromo: boolean;
  happyHourEnabled: boolean;
  visibleOnKiosk: boolean;
  visibleOnline: boolean;
  happyHourFrom: string | null;
  happyHourTo: string | null;
  happyHourLabel: string | null;
  availableFrom: string | null;
  availableTo: string | null;
  happyHourDays: number[];
  availableDays: number[];
  /** The further categories that list it. */
  categoryLinks: Array<{ categoryId: string; order?: number }>;
  createdAt?: string;
  imageUrls: string[] | null;
  translations: Translations | null;
  tieredPricing: unknown[] | null;
  stock?: StockRecord | null;
}

/** A category as the back office edits it. The list holds every category; a top one also carries its subcategories. */
export interface AdminCategory {
  id: string;
  name: string;
  description: string | null;
  image: string | null;
  order: number;
  active: boolean;
  parentId: string | null;
  availableFrom: string | null;
  availableTo: string | null;
  /** 0 is Sunday; empty means every day. */
  availableDays: number[];
  children?: AdminCategory[];
  translations?: Translations | null;
  createdAt?: string;
}

export interface AdminOptionItem {
  id: string;
  name: string;
  price: number;
  image: string | null;
  isDefault: boolean;
  includedFree?: boolean;
  active: boolean;
  order: number;
  /** The product that the option stands for. */
  productId: string | null;
  maxQuantity: number | null;
  /** The shared ingredient it is linked to. */
  catalogId: string | null;
}

export interface AdminOptionGroup {
  id: string;
  name: string;
  description: string | null;
  notes?: string | null;
  type: "SINGLE" | "MULTIPLE" | "QUANTITY" | "INGREDIENT";
  minSelect: number;
  /** Null: no limit. */
  maxSelect: number | null;
  freeCount: number;
  maxQtyPerItem: number | null;
  translations?: Translations | null;
  items: AdminOptionItem[];
  categories?: Array<{ categoryId: string }>;
  products?: Array<{ productId: string }>;
  createdAt?: string;
}

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text) as unknown;
  } catch {
    return undefined;
  }
};

/** Some servers keep lists and maps as texts. */
const unpacked = (value: unknown): unknown => (typeof value === "string" ? parsed(value) : value);

export const parseDayList = (value: unknown): number[] => asList(unpacked(value)).map(Number).filter(Number.isFinite);

const optionalNumber = (value: unknown): number | null => {
  if (value === null || value === undefined || value === "") return null;
  const number = Number(value);
  return Number.isFinite(number) ? number : null;
};

const image = (value: unknown): string | null => resolveApiImageUrl(value as string | null | undefined);

function optionGroupRefs(value: unknown): CategoryRef[] {
  return asList(value)
    .filter(isRecord)
    .map((entry) => (isRecord(entry.optionGroup) ? entry.optionGroup : entry))
    .flatMap(({ id, name }) =>
      typeof id === "string" && id !== "" ? [{ id, name: typeof name === "string" ? name : "" }] : [],
    );
}

function imageList(value: unknown): string[] | null {
  if (!Array.isArray(value) && typeof value !== "string") return null;

  return asList(unpacked(value))
    .map(image)
    .filter((url) => url !== null);
}

export const PRODUCT_FLAGS = [
  "isVegetarian",
  "isVegan",
  "isGlutenFree",
  "isSpicy",
  "isNew",
  "isPopular",
  "isPromo",
  "happyHourEnabled",
] as const;
const TEXTS = ["happyHourFrom", "happyHourTo", "happyHourLabel", "availableFrom", "availableTo"] as const;
const PRICES = ["takeawayPrice", "promoPrice", "happyHourPrice"] as const;

const fieldsOf = <Name extends string, T>(names: readonly Name[], read: (name: Name) => T) =>
  Object.fromEntries(names.map((name) => [name, read(name)])) as Record<Name, T>;

export function normalizeAdminProduct(product: JsonRecord): AdminProduct {
  const category = isRecord(product.category) ? (product.category as unknown as CategoryRef) : null;
  const translations = unpacked(product.translations);

  return {
    id: product.id as string,
    name: product.name as string,
    description: (product.description ?? null) as string | null,
    price: toNumber(product.price),
    vatRate: product.vatRate === "" ? 10 : toNumber(product.vatRate, 10),
    image: image(product.image),
    category,
    categoryId: (product.categoryId ?? category?.id ?? "") as string,
    active: product.active as boolean,
    order: (product.order ?? 0) as number,
    allergens: asList(product.allergens) as string[],
    optionGroups: optionGroupRefs(product.optionGroups),
    pricingType: (product.pricingType ?? "UNIT") as AdminProduct["pricingType"],
    ...fieldsOf(PRICES, (name) => optionalNumber(product[name])),
    ...fieldsOf(PRODUCT_FLAGS, (name) => (product[name] ?? false) as boolean),
    ...fieldsOf(TEXTS, (name) => (product[name] ?? null) as string | null),
    visibleOnKiosk: (product.visibleOnKiosk ?? true) as boolean,
    visibleOnline: (product.visibleOnline ?? true) as boolean,
    happyHourDays: parseDayList(product.happyHourDays),
    availableDays: parseDayList(product.availableDays),
    categoryLinks: asList(product.categoryLinks) as AdminProduct["categoryLinks"],
    ...(product.createdAt ? { createdAt: product.createdAt as string } : {}),
    imageUrls: imageList(product.imageUrls),
    translations: isRecord(translations) ? (translations as Translations) : null,
    tieredPricing: readTiers(unpacked(product.tieredPricing)),
    stock: product.stock as AdminProduct["stock"],
  };
}

export function normalizeAdminCategory(category: JsonRecord): AdminCategory {
  const { children } = category;

  return {
    ...(category as unknown as AdminCategory),
    parentId: (category.parentId ?? null) as string | null,
    image: image(category.image),
    availableDays: parseDayList(category.availableDays),
    ...(Array.isArray(children) ? { children: children.map((child) => normalizeAdminCategory(asRecord(child))) } : {}),
  };
}

/** Every category once, each parent before its subcategories. Screens find what is below one by `parentId`. */
export function everyCategory(categories: readonly AdminCategory[]): AdminCategory[] {
  const byId = new Map<string, AdminCategory>();

  const add = ({ children, ...category }: AdminCategory) => {
    if (!byId.has(category.id)) byId.set(category.id, category);
    children?.forEach(add);
  };

  categories.forEach(add);
  return [...byId.values()];
}

/** The day a record was made, as people write it here; nothing for what is no date. */
export function formatCreatedAt(iso: string | null | undefined): string | null {
  const date = new Date(iso || Number.NaN);

  return Number.isNaN(date.getTime())
    ? null
    : date.toLocaleDateString(dateLocale(), { day: "2-digit", month: "2-digit", year: "numeric" });
}

/** A category and everything below it, in a list of every category. */
export function categoryBranchIds(categories: readonly AdminCategory[], id: string): Set<string> {
  const ids = new Set([id]);

  for (let size = 0; size < ids.size;) {
    size = ids.size;
    for (const category of categories) if (category.parentId && ids.has(category.parentId)) ids.add(category.id);
  }

  return ids;
}
