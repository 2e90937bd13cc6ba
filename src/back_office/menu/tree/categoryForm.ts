import type { CategoryChanges } from "@/back_office/shared/catalogue/categories";
import type { AdminCategory, Translations } from "@/back_office/shared/catalogue/records";

export interface CategoryFormState {
  name: string;
  description: string;
  image: string;
  parentId: string;
  hasSchedule: boolean;
  availableFrom: string;
  availableTo: string;
  availableDays: number[];
  translations: Translations;
}

export const categoryForm = (category: AdminCategory): CategoryFormState => ({
  name: category.name,
  description: category.description ?? "",
  image: category.image ?? "",
  parentId: category.parentId ?? "",
  hasSchedule: Boolean(category.availableFrom || category.availableTo || category.availableDays.length > 0),
  availableFrom: category.availableFrom ?? "",
  availableTo: category.availableTo ?? "",
  availableDays: category.availableDays,
  translations: category.translations ?? {},
});

export const newCategoryForm = (parentId: string): CategoryFormState => ({
  name: "",
  description: "",
  image: "",
  parentId,
  hasSchedule: false,
  availableFrom: "",
  availableTo: "",
  availableDays: [],
  translations: {},
});

function trimmed(translations: Translations): Translations | null {
  const entries = Object.entries(translations).flatMap(([code, { name, description }]) => {
    const entry = {
      ...(name?.trim() ? { name: name.trim() } : {}),
      ...(description?.trim() ? { description: description.trim() } : {}),
    };

    return Object.keys(entry).length > 0 ? [[code, entry] as const] : [];
  });

  return entries.length > 0 ? Object.fromEntries(entries) : null;
}

export type CategoryBody = Required<
  Pick<
    CategoryChanges,
    "name" | "description" | "image" | "parentId" | "availableFrom" | "availableTo" | "availableDays"
  >
> & { translations: Translations | null };

export const categoryBody = (form: CategoryFormState): CategoryBody => ({
  name: form.name.trim(),
  description: form.description.trim() || null,
  image: form.image || null,
  parentId: form.parentId || null,
  availableFrom: (form.hasSchedule && form.availableFrom) || null,
  availableTo: (form.hasSchedule && form.availableTo) || null,
  availableDays: form.hasSchedule ? form.availableDays : [],
  translations: trimmed(form.translations),
});
