import { parseRate } from "@/back_office/shared/catalogue/prices";
import { asList, asRecord, isRecord, type JsonRecord } from "@/core/lib/json";
import { tr } from "@/i18n";

/** A menu as another till has exported it. What its articles hold is the back end's to read. */
export interface CatalogImportFile {
  version: number;
  source?: string;
  categories: unknown[];
  formulas?: unknown[];
}

export type ParsedCatalog = { ok: true; catalog: CatalogImportFile } | { ok: false; error: string };

const refuse = (error: string): ParsedCatalog => ({ ok: false, error });

export function parseCatalogFile(text: string): ParsedCatalog {
  if (text.trim() === "") return refuse(tr("Le fichier est vide."));

  let content: unknown;

  try {
    content = JSON.parse(text.trim().replace(/^\uFEFF/, ""));
  } catch {
    return refuse(tr("Ce n'est pas du JSON valide."));
  }

  // Some exports wrap the menu.
  const catalog = isRecord(content) && isRecord(content.data) && content.version === undefined ? content.data : content;
  if (typeof catalog !== "object" || catalog === null) return refuse(tr("Le contenu ne ressemble pas a un catalogue."));

  const { version, source, categories, formulas } = catalog as JsonRecord;
  if (typeof version !== "number") return refuse(tr("Il manque le numero de version du format (champ « version »)."));
  if (!Array.isArray(categories)) return refuse(tr("Il manque la liste des categories (champ « categories »)."));

  return {
    ok: true,
    catalog: {
      version,
      ...(typeof source === "string" ? { source } : {}),
      categories,
      ...(Array.isArray(formulas) ? { formulas } : {}),
    },
  };
}

export interface CatalogCategory {
  name: string;
  /** Its names from the top. */
  path: string;
  itemCount: number;
  missingVatCount: number;
}

export function flattenCatalogCategories(categories: readonly unknown[], above = ""): CatalogCategory[] {
  return categories.map(asRecord).flatMap((category) => {
    const name = typeof category.name === "string" ? category.name : "";
    const path = above ? `${above} > ${name}` : name;
    const items = asList(category.items).map(asRecord);
    const missingVatCount = items.filter(({ vatRate }) => vatRate === undefined || vatRate === null).length;

    return [
      { name, path, itemCount: items.length, missingVatCount },
      ...flattenCatalogCategories(asList(category.children), path),
    ];
  });
}

const countArticles = (categories: readonly CatalogCategory[]): number =>
  categories.reduce((count, { itemCount }) => count + itemCount, 0);

/** In the place of a menu, a file with categories alone would leave nothing to sell. */
export const sellsNothing = ({ categories, formulas = [] }: CatalogImportFile): boolean =>
  formulas.length + countArticles(flattenCatalogCategories(categories)) === 0;

export const countMissingVat = (categories: readonly CatalogCategory[]): number =>
  categories.reduce((count, { missingVatCount }) => count + missingVatCount, 0);

export function catalogSummaryText(
  { formulas = [] }: CatalogImportFile,
  categories: readonly CatalogCategory[],
): string {
  const articles = countArticles(categories);

  return [
    `${categories.length} ${categories.length > 1 ? tr("categories") : tr("categorie")}`,
    tr("{{p0}} article{{p1}}", { p0: articles, p1: articles > 1 ? "s" : "" }),
    ...(formulas.length > 0 ? [`${formulas.length} ${formulas.length > 1 ? tr("formules") : tr("formule")}`] : []),
  ].join(" · ");
}

/** The rates that can be read, by the name of their category; nothing when there is none. */
export function parseVatRatesByCategory(texts: Readonly<Record<string, string>>): Record<string, number> | undefined {
  const rates = Object.entries(texts).flatMap(([name, text]) => {
    const rate = parseRate(text);
    return rate === undefined ? [] : [[name, rate] as const];
  });

  return rates.length > 0 ? Object.fromEntries(rates) : undefined;
}
