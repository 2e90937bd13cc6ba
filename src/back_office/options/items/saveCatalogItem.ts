import { getDuplicateNameConflict } from "@/back_office/shared/catalogue/duplicateName";
import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import {
  createCatalogEntry,
  fetchAllOptionItemsFlat,
  type GroupAssignment,
  type OptionCatalogEntry,
  updateCatalogEntry,
} from "@/back_office/shared/catalogue/optionCatalog";
import { createOptionItem, fetchOptionGroups, updateOptionItem } from "@/back_office/shared/catalogue/optionGroups";
import { mergedSelection, withStart } from "@/core/lib/edits";
import { wordsOf } from "@/core/lib/text";
import { type CatalogItemForm, catalogItemForm, isPriceFilledIn, planGroups, referencePrice } from "./catalogItemForm";
import { findItemByName } from "./catalogRows";
import { ensureCatalogEntryId } from "./catalogWrites";

/** How far an earlier try came: another one goes on from there. */
export interface SaveProgress {
  createdId?: string;
  /** The entry that an item without one has got. */
  entryId?: Promise<string>;
  reached: Set<string>;
}

interface CatalogItemSave {
  form: CatalogItemForm;
  loaded: CatalogItemForm;
  /** None for a new item. */
  sample: FlatOptionItem | undefined;
  items: readonly FlatOptionItem[];
  entries: readonly OptionCatalogEntry[];
  progress: SaveProgress;
}

const lookOf = (form: CatalogItemForm) => ({ name: form.name.trim(), price: referencePrice(form), image: form.image });
type Look = ReturnType<typeof lookOf>;

/**
 * An option of that name that the group has already is the item from now on. What it costs there changes only where a
 * price was filled in.
 */
async function adoptOption(
  { groupId, price }: GroupAssignment,
  form: CatalogItemForm,
  catalogId: string,
): Promise<boolean> {
  const group = (await fetchOptionGroups()).find(({ id }) => id === groupId);
  const known = group?.items.find((item) => wordsOf(item.name) === wordsOf(form.name));
  if (!known) return false;

  await updateOptionItem(known.id, { catalogId, ...(isPriceFilledIn(form, groupId) ? { price } : {}) });
  return true;
}

async function addToGroups(
  additions: readonly GroupAssignment[],
  catalogId: string,
  { form, sample, progress }: CatalogItemSave,
): Promise<void> {
  const { name, image } = lookOf(form);

  for (const addition of additions) {
    const { groupId, price } = addition;
    if (progress.reached.has(groupId)) continue;

    try {
      await createOptionItem(groupId, {
        name,
        price,
        image,
        catalogId,
        ...(sample?.productId ? { productId: sample.productId } : {}),
      });
    } catch (error) {
      if (!getDuplicateNameConflict(error) || !(await adoptOption(addition, form, catalogId))) throw error;
    }

    progress.reached.add(groupId);
  }
}

/** The groups that offer it by now: somebody else may have changed them since the list was read. */
async function currentGroups(sample: FlatOptionItem): Promise<FlatOptionItem["usedInGroups"]> {
  const rows = await fetchAllOptionItemsFlat().catch(() => [sample]);

  return (
    rows.find(
      ({ catalogId, optionItemIds }) =>
        (sample.catalogId !== null && catalogId === sample.catalogId) ||
        optionItemIds.some((id) => sample.optionItemIds.includes(id)),
    )?.usedInGroups ?? []
  );
}

/** Says too how the groups were found: a price that somebody changes in one of them before this arrives stays. */
const writeEntry = (
  id: string,
  look: Look,
  before: Look,
  groupAssignments: GroupAssignment[],
  current: FlatOptionItem["usedInGroups"],
) =>
  updateCatalogEntry(
    id,
    withStart(
      { ...look, groupAssignments },
      { ...before, groupAssignments: current.map(({ id: groupId, price }) => ({ groupId, price })) },
    ),
  );

/** The entry of an item, made once: its stock and its other fields are saved with the same button. */
export function entryOnce(
  progress: SaveProgress,
  sample: FlatOptionItem,
  entries: readonly OptionCatalogEntry[],
): Promise<string> {
  progress.entryId ??= ensureCatalogEntryId(sample, entries).catch((error: unknown) => {
    delete progress.entryId;
    throw error;
  });

  return progress.entryId;
}

/**
 * Gives back what was done: an item of that name that was there already is changed in what was filled in, not made
 * again.
 */
export async function saveCatalogItem(save: CatalogItemSave): Promise<"created" | "changed" | "merged"> {
  const { form, loaded, sample, items, entries, progress } = save;
  const look = lookOf(form);

  if (sample) {
    const id = await entryOnce(progress, sample, entries);
    const current = await currentGroups(sample);
    const groupIds = mergedSelection(
      loaded.groupIds,
      form.groupIds,
      current.map((group) => group.id),
    );
    const { additions, assignments } = planGroups({ ...form, groupIds }, current, {
      removes: true,
      formerPrice: referencePrice(loaded),
    });

    await writeEntry(id, look, lookOf(loaded), assignments, current);
    await addToGroups(additions, id, save);
    return "changed";
  }

  const twin = findItemByName(items, form.name);
  const known =
    twin &&
    lookOf(
      catalogItemForm(
        entries.find(({ id }) => id === twin.catalogId),
        twin,
      ),
    );
  // Without a price of its own it costs what the item of that name does.
  const priced = known && form.price.trim() === "" ? { ...form, price: String(known.price) } : form;
  const price = referencePrice(priced);

  if (twin?.catalogId && known && !progress.createdId) {
    const current = await currentGroups(twin);
    const { additions, assignments } = planGroups(priced, current, { removes: false, formerPrice: known.price });
    await writeEntry(
      twin.catalogId,
      { name: known.name, price, image: look.image ?? known.image },
      known,
      assignments,
      current,
    );
    await addToGroups(additions, twin.catalogId, save);
    return "merged";
  }

  const { additions } = planGroups(priced, [], { removes: true });
  progress.createdId ??= (
    await createCatalogEntry({ ...look, price, stock: null, lowStockThreshold: null, groupAssignments: additions })
  ).id;
  await addToGroups(additions, progress.createdId, save);
  return "created";
}
