import { updateCategory } from "@/back_office/shared/catalogue/categories";
import { translateBatch, type TranslationItem } from "@/back_office/shared/catalogue/menuOverview";
import { updateProduct } from "@/back_office/shared/catalogue/products";
import type { AdminCategory, AdminProduct, Translations } from "@/back_office/shared/catalogue/records";
import { failedAnswer } from "@/core/http/failures";
import { withStart } from "@/core/lib/edits";

export interface TranslationWork {
  item: TranslationItem;
  translations: Translations;
}

export interface TranslationChoices {
  languages: readonly string[];
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  /** Existing translations stay as they are. */
  onlyMissing: boolean;
}

const isTranslated = (translations: Translations, code: string) => Boolean(translations[code]?.name?.trim());

export function translationWork({
  languages,
  products,
  categories,
  onlyMissing,
}: TranslationChoices): TranslationWork[] {
  const toWork =
    (type: TranslationItem["type"]) =>
    (record: AdminProduct | AdminCategory): TranslationWork => ({
      item: { id: record.id, type, name: record.name, description: record.description },
      translations: record.translations ?? {},
    });
  const all = [...products.map(toWork("product")), ...categories.map(toWork("category"))];

  return onlyMissing
    ? all.filter(({ translations }) => !languages.every((code) => isTranslated(translations, code)))
    : all;
}

export interface TranslationProgress {
  done: number;
  total: number;
  errors: number;
}

const BATCH_SIZE = 30;

interface RunOptions {
  work: readonly TranslationWork[];
  languages: readonly string[];
  onlyMissing: boolean;
  onProgress: (progress: TranslationProgress) => void;
  onBatchFailed: (batch: number, error: unknown) => void;
}

/** Batch by batch and record by record; one that fails is counted and stops none of the others. */
export async function translateCatalogue({
  work,
  languages,
  onlyMissing,
  onProgress,
  onBatchFailed,
}: RunOptions): Promise<TranslationProgress> {
  const progress = { done: 0, total: work.length, errors: 0 };

  const save = async ({ item, translations }: TranslationWork, translated: Translations | undefined) => {
    if (!translated) throw new Error("This record was not translated");
    const kept = onlyMissing
      ? Object.fromEntries(Object.entries(translations).filter(([code]) => isTranslated(translations, code)))
      : {};
    // A colleague may have typed another language while this one was translated.
    const changes = withStart({ translations: { ...translations, ...translated, ...kept } }, { translations });
    await (item.type === "product" ? updateProduct(item.id, changes) : updateCategory(item.id, changes));
  };

  for (let start = 0; start < work.length; start += BATCH_SIZE) {
    const batch = work.slice(start, start + BATCH_SIZE);

    try {
      const answer = await translateBatch(
        batch.map(({ item }) => item),
        languages,
      );

      for (const entry of batch) {
        try {
          await save(entry, answer[entry.item.id]);
          progress.done += 1;
        } catch {
          progress.errors += 1;
        }

        onProgress({ ...progress });
      }
    } catch (error) {
      onBatchFailed(start / BATCH_SIZE + 1, error);
      // A server that cannot translate says the same to every batch.
      const isOver = failedAnswer(error).status === 501;
      progress.errors += isOver ? work.length - start : batch.length;
      onProgress({ ...progress });
      if (isOver) break;
    }
  }

  return progress;
}
