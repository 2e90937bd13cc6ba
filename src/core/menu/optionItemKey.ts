import { toNumber } from "@/core/lib/json";
import { foldText, wordsOf } from "@/core/lib/text";

interface NamedOption {
  name: string;
  price: number;
  image: string | null;
  catalogId: string | null;
  productId: string | null;
}

/** The same photo may be named with or without the server's address. */
const imageKey = (image: string | null): string =>
  (image ?? "")
    .trim()
    .toLowerCase()
    .replace(/^https?:\/\/[^/]*/, "")
    .replace(/^\/+/, "");

/** The same for all options that stand for one thing, in whatever groups they are offered. */
export function optionItemKey({ name, price, image, catalogId, productId }: NamedOption): string {
  if (catalogId) return `catalog:${catalogId}`;
  if (productId) return `product:${productId}`;
  return `raw:${wordsOf(name)}:${toNumber(price).toFixed(2)}:${imageKey(image)}`;
}

/** What stands in such a category is there only to be an option. "Options végétariennes" has dishes in it. */
export const isOptionsCategoryName = (name: string | null | undefined): boolean =>
  ["option", "options"].includes(foldText(name ?? "").trim());
