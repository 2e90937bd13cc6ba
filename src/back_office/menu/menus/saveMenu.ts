import { createMenu, deleteMenu, fetchMenuOverrides, type Menu, type MenuInput, type MenuProductOverride, updateMenu, upsertMenuOverride } from "@/back_office/shared/catalogue/menus";
import { OFFLINE_TEMP_PREFIX } from "@/core/adminQueue/adminMutations";
import { eachOf } from "@/core/lib/eachOf";
import { withStart } from "@/core/lib/edits";
import { parsePriceOverride } from "@/pricing/menuSelection";
import { changedFields } from "@/ui/settings";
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
  /** What was chosen, and what had been chosen before. None while nobody knows what the menu holds: then nothing of it is written. */
  selection: { before: MenuSelection; now: MenuSelection; entries: readonly MenuProductOverride[] } | undefined;
  /** The menu exists from here on: a try after a failure must not make a second one. */
  onCreated: (menu: Menu) => void;
}

const isTemporary = (id: string) => id.startsWith(OFFLINE_TEMP_PREFIX);

/** Sends what was edited. */
export async function saveMenu({ menu, form, loadedForm, selection, onCreated }: MenuSave): Promise<void> {
  const fields = body(form);
  if (!menu) {
    const { categoryIds = [], productIds = [] } = selection?.now ?? {};
    const created = await createMenu({ ...fields, categoryIds, productIds });
    onCreated(created);
    // A server may have made the menu without its products.
    if (isTemporary(created.id) || productIds.some(isTemporary)) return;
    const known = new Set((await fetchMenuOverrides(created.id)).map(({ productId }) => productId));
    await eachOf(
      productIds.filter((id) => !known.has(id)),
      (productId) => upsertMenuOverride(created.id, { productId, priceOverride: null, isVisible: true }),
    );
    return;
  }
  // Only some of what was chosen has an entry of its own: the rest is there through its category.
  const entries = (selection?.entries ?? []).map(({ productId }) => productId).filter((id) => selection?.before.productIds.includes(id));
  const before = { ...body(loadedForm), categoryIds: (menu.categoryLinks ?? []).map(({ categoryId }) => categoryId), productIds: entries };
  const changes = withStart({ ...changedFields(before, fields), ...(selection && chosenAnew(selection)) }, before);
  if (Object.keys(changes).length > 0) await updateMenu(menu.id, changes);
}

/** What was ticked or unticked. A product that stays keeps its price in the menu; only one that was taken out loses it. */
function chosenAnew({ before, now }: NonNullable<MenuSave["selection"]>): MenuInput {
  const isSame = (name: keyof MenuSelection) => before[name].length === now[name].length && before[name].every((id) => now[name].includes(id));
  return { ...(isSame("categoryIds") ? {} : { categoryIds: now.categoryIds }), ...(isSame("productIds") ? {} : { productIds: now.productIds }) };
}

/** The same menu again with the same prices, for other hours. */
export async function duplicateMenu(source: Menu, entries: readonly MenuProductOverride[]): Promise<void> {
  const { description, image, active, scheduleEnabled, scheduleFrom, scheduleTo, scheduleDays, position } = source;
  const categoryIds = [...(source.categoryLinks ?? [])].sort((a, b) => a.order - b.order).map(({ categoryId }) => categoryId);
  const productIds = [...new Set(entries.map(({ productId }) => productId))];
  const copy = await createMenu({ name: `${source.name} (copie)`, description, image, active, scheduleEnabled, scheduleFrom, scheduleTo, scheduleDays, position: position + 1, categoryIds, productIds });
  try {
    await eachOf(entries, ({ productId, priceOverride, isVisible }) => upsertMenuOverride(copy.id, { productId, priceOverride: parsePriceOverride(priceOverride), isVisible: isVisible !== false }));
  } catch (error) {
    // Half a copy would sell at the wrong prices, and the next try would make another.
    await deleteMenu(copy.id);
    throw error;
  }
}
