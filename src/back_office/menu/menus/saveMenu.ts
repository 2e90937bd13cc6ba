import {
  createMenu,
  deleteMenu,
  type Menu,
  type MenuProductOverride,
  syncMenuEntries,
  updateMenu,
  upsertMenuOverride,
} from "@/back_office/shared/catalogue/menus";
import { eachOf } from "@/core/lib/eachOf";
import { withStart } from "@/core/lib/edits";
import { parsePriceOverride } from "@/pricing/menuSelection";
import type { MenuSelection } from "./menuSelectionForm";

export interface MenuFormState {
  name: string;
  description: string;
  image: string;
  active: boolean;
  scheduleEnabled: boolean;
  scheduleFrom: string;
  scheduleTo: string;
  scheduleDays: number[];
}

export const menuForm = (menu: Menu | undefined): MenuFormState => ({
  name: menu?.name ?? "",
  description: menu?.description ?? "",
  image: menu?.image ?? "",
  active: menu?.active ?? true,
  scheduleEnabled: menu?.scheduleEnabled ?? false,
  scheduleFrom: menu?.scheduleFrom ?? "",
  scheduleTo: menu?.scheduleTo ?? "",
  scheduleDays: menu?.scheduleDays ?? [],
});

const body = (form: MenuFormState) => ({
  name: form.name.trim(),
  description: form.description.trim() || null,
  image: form.image || null,
  active: form.active,
  scheduleEnabled: form.scheduleEnabled,
  scheduleFrom: (form.scheduleEnabled && form.scheduleFrom) || null,
  scheduleTo: (form.scheduleEnabled && form.scheduleTo) || null,
  scheduleDays: form.scheduleEnabled ? form.scheduleDays : [],
});

export interface MenuSave {
  /** The menu as it was when its editor opened, or as an earlier try has made it. */
  menu: Menu | undefined;
  form: MenuFormState;
  loadedForm: MenuFormState;
  /**
   * What was chosen, and what had been chosen before. None while nobody knows what the menu holds: then nothing of it
   * is written.
   */
  selection: { before: MenuSelection; now: MenuSelection; entries: readonly MenuProductOverride[] } | undefined;
  /** The menu exists from here on: a try after a failure must not make a second one. */
  onCreated: (menu: Menu) => void;
}

const isSameChoice = (before: readonly string[], now: readonly string[]) =>
  before.length === now.length && before.every((id) => now.includes(id));

export async function saveMenu({ menu, form, loadedForm, selection, onCreated }: MenuSave): Promise<void> {
  const fields = body(form);

  if (!menu) {
    const { categoryIds = [], productIds = [] } = selection?.now ?? {};
    const created = await createMenu({ ...fields, categoryIds, productIds });
    onCreated(created);
    return syncMenuEntries(created.id, [], productIds);
  }

  if (!selection) return void (await updateMenu(menu.id, withStart(fields, body(loadedForm))));

  const { before, now, entries } = selection;
  const linked = (menu.categoryLinks ?? []).map(({ categoryId }) => categoryId);
  const categoryIds = isSameChoice(before.categoryIds, now.categoryIds) ? linked : now.categoryIds;
  const { productIds } = now;
  const isKept = isSameChoice(before.productIds, productIds);
  // Only some of what was chosen has an entry of its own: the rest is there through its category.
  const named = entries.map(({ productId }) => productId).filter((id) => before.productIds.includes(id));
  await updateMenu(
    menu.id,
    withStart(
      { ...fields, categoryIds, productIds },
      { ...body(loadedForm), categoryIds: linked, productIds: isKept ? productIds : named },
    ),
  );
}

/** The same menu again with the same prices, for other hours. */
export async function duplicateMenu(source: Menu, entries: readonly MenuProductOverride[]): Promise<void> {
  const { description, image, active, scheduleEnabled, scheduleFrom, scheduleTo, scheduleDays, position } = source;
  const categoryIds = [...(source.categoryLinks ?? [])]
    .sort((a, b) => a.order - b.order)
    .map(({ categoryId }) => categoryId);
  const productIds = [...new Set(entries.map(({ productId }) => productId))];
  const copy = await createMenu({
    name: `${source.name} (copie)`,
    description,
    image,
    active,
    scheduleEnabled,
    scheduleFrom,
    scheduleTo,
    scheduleDays,
    position: position + 1,
    categoryIds,
    productIds,
  });

  try {
    await eachOf(entries, ({ productId, priceOverride, isVisible }) =>
      upsertMenuOverride(copy.id, {
        productId,
        priceOverride: parsePriceOverride(priceOverride),
        isVisible: isVisible !== false,
      }),
    );
  } catch (error) {
    // Half a copy would sell at the wrong prices, and the next try would make another.
    await deleteMenu(copy.id);
    throw error;
  }
}
