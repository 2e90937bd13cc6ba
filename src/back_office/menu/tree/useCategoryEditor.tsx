import { type ReactNode, useState } from "react";
import {
  createCategory,
  deleteCategory,
  findCategoryInTree,
  readCategories,
  updateCategory,
} from "@/back_office/shared/catalogue/categories";
import { fetchMenus, type Menu, menuBranchIds, upsertMenuOverride } from "@/back_office/shared/catalogue/menus";
import { readAdminProducts, updateProduct } from "@/back_office/shared/catalogue/products";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { isProductInCategories, menuVisibleProductIds } from "@/pricing/menuSelection";
import { guardedNavigate } from "@/ui/unsaved";
import type { CatalogueLists } from "../../shared/catalogue/useCatalogueLists";
import { categoryBody, categoryForm, type CategoryFormState } from "./categoryForm";
import { CategorySidePanel } from "./CategorySidePanel";
import { countProductsByCategory } from "./categoryTree";
import { DeleteCategoryDialog } from "./DeleteCategoryDialog";

interface Target {
  category?: AdminCategory;
  defaultParentId?: string;
}

async function create(form: CategoryFormState): Promise<void> {
  const { translations, ...fields } = categoryBody(form);
  const { id } = await createCategory(fields);
  if (!translations) return;

  try {
    await updateCategory(id, { translations });
  } catch {
    // The category is there: a second save would make another.
    toast(tr("Categorie creee, mais les traductions n'ont pas ete enregistrees"), "error");
  }
}

async function copy(category: AdminCategory): Promise<void> {
  const { description, image, parentId, order, availableFrom, availableTo, availableDays, translations } = category;
  const { id } = await createCategory({
    name: `${category.name} (copie)`,
    description,
    image,
    parentId,
    order: order + 1,
    availableFrom,
    availableTo,
    availableDays,
  });

  if (translations) await updateCategory(id, { translations });
}

/** A menu that showed them with their category has them by themselves from now on. */
async function keepInMenus(
  products: readonly AdminProduct[],
  destinationId: string,
  categories: readonly AdminCategory[],
): Promise<void> {
  for (const menu of await fetchMenus()) {
    const linked = menuBranchIds(menu, categories);
    const own = new Set(menuVisibleProductIds(menu));
    const leaving = linked.has(destinationId)
      ? []
      : products.filter((product) => !own.has(product.id) && isProductInCategories(product, linked));

    for (const { id } of leaving)
      await upsertMenuOverride(menu.id, { productId: id, priceOverride: null, isVisible: true });
  }
}

/** The products are looked for on the server: one that this screen has not seen yet would go with its category. */
async function moveProductsAway(
  categoryId: string,
  destinationId: string | undefined,
  categories: readonly AdminCategory[],
): Promise<void> {
  const inCategory = async () => (await readAdminProducts()).filter((product) => product.categoryId === categoryId);
  const staying = await inCategory();
  if (staying.length > 0 && !destinationId) throw new Error("There is no other category");

  if (destinationId) await keepInMenus(staying, destinationId, categories);
  for (const { id } of staying) await updateProduct(id, { categoryId: destinationId });
  if ((await inCategory()).length > 0) throw new Error("Some products have not been moved yet");
}

/** What happens to whole categories: their editor beside the tree, which may be that of one `menu`, and their end. */
export function useCategoryEditor(lists: CatalogueLists, menu: Menu | undefined, isSubcategoryMode: boolean) {
  const { categories, products, reload } = lists;
  const [target, setTarget] = useState<Target>();
  const [isSaving, setSaving] = useState(false);
  const [deleted, setDeleted] = useState<AdminCategory>();
  const close = () => setTarget(undefined);

  const run = async (work: () => Promise<unknown>, success: string, failure: string): Promise<boolean> => {
    setSaving(true);

    try {
      await work();
      toast(success, "success");
      void reload();
      return true;
    } catch {
      toast(failure, "error");
      return false;
    } finally {
      setSaving(false);
    }
  };

  const save = async (category: AdminCategory | undefined, form: CategoryFormState, loaded: CategoryFormState) => {
    const isSaved = category
      ? await run(
          () =>
            updateCategory(category.id, withStart(categoryBody(form), categoryBody(loaded)), async () => {
              const now = findCategoryInTree(await readCategories(), category.id);
              return now && categoryBody(categoryForm(now));
            }),
          tr("Categorie modifiee"),
          tr("Erreur sauvegarde"),
        )
      : await run(() => create(form), tr("Categorie creee"), tr("Erreur sauvegarde"));

    if (isSaved) close();
    return isSaved;
  };

  const duplicate = async (category: AdminCategory) => {
    if (
      await run(
        () => copy(category),
        category.parentId ? tr("Sous-categorie dupliquee") : tr("Categorie dupliquee"),
        tr("Erreur duplication categorie"),
      )
    )
      close();
  };

  const others = categories.filter(({ id, parentId }) => !parentId && id !== deleted?.id);
  const destination = others.find(({ id }) => id === deleted?.parentId) ?? others[0];

  const remove = async (category: AdminCategory, keepsProducts: boolean) => {
    if (keepsProducts && !destination && products.some(({ categoryId }) => categoryId === category.id)) {
      toast(tr("Impossible : cree d'abord une autre categorie pour y deplacer les articles"), "error");
      return;
    }

    const isDone = await run(
      async () => {
        if (keepsProducts) await moveProductsAway(category.id, destination?.id, categories);
        await deleteCategory(category.id);
      },
      tr("Categorie supprimee"),
      tr("Erreur suppression"),
    );

    if (!isDone) return;

    setDeleted(undefined);
    if (target?.category?.id === category.id) close();
  };

  const productCounts = countProductsByCategory(products);
  const productsIn = ({ id }: AdminCategory) => productCounts.get(id) ?? 0;
  const panel: ReactNode = target && (
    <CategorySidePanel
      category={target.category && (categories.find(({ id }) => id === target.category?.id) ?? target.category)}
      allCategories={categories}
      productCountByCategoryId={productCounts}
      isSaving={isSaving}
      onSave={save}
      onDuplicate={(category) => guardedNavigate(() => void duplicate(category))}
      onDelete={setDeleted}
      onClose={close}
      defaultIsSubcategory={isSubcategoryMode}
      defaultParentId={target.defaultParentId ?? ""}
    />
  );

  return {
    isOpen: target !== undefined,
    open: (category: AdminCategory) => setTarget({ category }),
    openNew: (defaultParentId?: string) => setTarget(defaultParentId ? { defaultParentId } : {}),
    close,
    askDelete: setDeleted,
    panel,
    dialog: deleted && (
      <DeleteCategoryDialog
        category={deleted.name}
        productCount={productsIn(deleted)}
        subcategoryProducts={categories.filter(({ parentId }) => parentId === deleted.id).map(productsIn)}
        menu={menu}
        destination={destination?.name}
        isBusy={isSaving}
        onKeepItems={() => void remove(deleted, true)}
        onDeleteAll={() => void remove(deleted, false)}
        onClose={() => setDeleted(undefined)}
      />
    ),
  };
}
