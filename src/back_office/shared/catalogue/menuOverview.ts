import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";
import type { Translations } from "./records";

export type MenuCounts = Record<
  | "articles"
  | "items"
  | "menus"
  | "formulas"
  | "specials"
  | "categories"
  | "subcategories"
  | "options"
  | "offers"
  | "upsellRules",
  number
>;

export const fetchMenuCounts = async (): Promise<MenuCounts> =>
  (await getClient().get<MenuCounts>("/api/admin/menu/counts")).data;

export interface TranslationItem {
  id: string;
  type: "product" | "category";
  name: string;
  description: string | null;
}

/** Thirty names take a translation service longer than any other call. */
const TRANSLATION_TIMEOUT_MS = 120_000;

/** Item id → its translations. Needs the server and the translation service behind it. */
export async function translateBatch(
  items: readonly TranslationItem[],
  targetLangs: readonly string[],
): Promise<Record<string, Translations>> {
  const { data } = await getClient().post<unknown>(
    "/api/admin/translate-batch",
    { items, targetLangs },
    { timeout: TRANSLATION_TIMEOUT_MS },
  );

  return asRecord(asRecord(data).translations) as Record<string, Translations>;
}
