import { useCallback, useEffect, useState } from "react";
import {
  deleteMenuOverride,
  fetchMenus,
  type Menu,
  type MenuProductOverride,
  readMenuEntries,
  upsertMenuOverride,
} from "@/back_office/shared/catalogue/menus";
import { isTypedPriceOrBlank, parseOptionalPrice } from "@/back_office/shared/catalogue/prices";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { changedFields } from "@/ui/settings";
import { useUnsavedGuard } from "@/ui/unsaved";

interface MenuPrice {
  /** Empty: the menu asks the product's own price. */
  price: string;
  isVisible: boolean;
}

/** A product in one menu, while its price there is edited. */
export interface MenuPriceRow extends MenuPrice {
  menu: Menu;
  isAttached: boolean;
  /** As it was read or written last. */
  saved: MenuPrice;
  /** Nobody knows what the menu holds: writing now could wipe a price. */
  isUnknown: boolean;
}

const OWN_PRICE: MenuPrice = { price: "", isVisible: true };
const priceOf = ({ priceOverride, isVisible }: MenuProductOverride): MenuPrice => ({
  price: String(priceOverride ?? ""),
  isVisible: isVisible !== false,
});
const fieldsOf = ({ price, isVisible }: MenuPrice) => ({ priceOverride: parseOptionalPrice(price), isVisible });
const editsOf = ({ saved, price, isVisible }: MenuPriceRow): Partial<MenuPrice> =>
  changedFields<MenuPrice>(saved, { price, isVisible });

export const isEdited = (row: MenuPriceRow): boolean => Object.keys(editsOf(row)).length > 0;

async function readRow(menu: Menu, productId: string): Promise<MenuPriceRow> {
  const empty = { menu, isAttached: false, ...OWN_PRICE, saved: OWN_PRICE, isUnknown: false };

  try {
    const entry = (await readMenuEntries(menu)).find((candidate) => candidate.productId === productId);
    return entry ? { ...empty, isAttached: true, ...priceOf(entry), saved: priceOf(entry) } : empty;
  } catch {
    return { ...empty, isUnknown: true };
  }
}

/**
 * The prices of a product in the restaurant's menus. Each is written by itself, whatever becomes of the product's form.
 */
export function useMenuPrices(productId: string | undefined) {
  const [rows, setRows] = useState<MenuPriceRow[]>();
  const [hasFailed, setFailed] = useState(false);
  const [writingId, setWritingId] = useState<string>();
  const [attempt, setAttempt] = useState(0);

  useEffect(() => {
    if (!productId) return;

    let isOld = false;

    const load = async () => {
      try {
        const read = await Promise.all((await fetchMenus()).map((menu) => readRow(menu, productId)));
        if (!isOld) setRows(read);
      } catch {
        if (!isOld) setFailed(true);
      }
    };

    void load();

    return () => {
      isOld = true;
    };
  }, [productId, attempt]);

  const change = useCallback(
    (menuId: string, changes: Partial<MenuPriceRow>) =>
      setRows((current) => current?.map((row) => (row.menu.id === menuId ? { ...row, ...changes } : row))),
    [],
  );

  const run = async (menuId: string, work: () => Promise<void>, context: string, failure: string): Promise<boolean> => {
    if (!productId || writingId) return false;
    setWritingId(menuId);

    try {
      await work();
      return true;
    } catch (error) {
      reportError(context, error);
      toast(failure, "error");
      return false;
    } finally {
      setWritingId(undefined);
    }
  };

  const write = async (written: MenuPriceRow): Promise<boolean> => {
    const { menu, isAttached } = written;

    if (!isTypedPriceOrBlank(written.price)) {
      toast(`${menu.name} : ${tr("Prix illisible.")}`, "error");
      return false;
    }

    const { price } = editsOf(written);

    return run(
      menu.id,
      async () => {
        const entry = await upsertMenuOverride(
          menu.id,
          { productId: productId ?? "", ...fieldsOf(written) },
          fieldsOf(written.saved),
        );
        const saved = { ...priceOf(entry), ...(price === undefined ? {} : { price }) };
        // What was typed meanwhile is still to be written.
        setRows((current) =>
          current?.map((row) =>
            row.menu.id === menu.id
              ? {
                  ...row,
                  isAttached: true,
                  ...saved,
                  ...changedFields<MenuPrice>(written, { price: row.price, isVisible: row.isVisible }),
                  saved,
                }
              : row,
          ),
        );
        toast(
          isAttached
            ? tr("{{p0}} : prix menu enregistre", { p0: menu.name })
            : tr("{{p0}} : article ajoute au menu", { p0: menu.name }),
          "success",
        );
      },
      "MenuPricesSection:upsert",
      tr("Erreur sauvegarde prix menu"),
    );
  };

  const edited = rows?.filter(isEdited) ?? [];
  useUnsavedGuard(edited.length > 0, async () => {
    for (const row of edited) if (!(await write(row))) return false;
    return true;
  });

  return {
    rows,
    hasFailed,
    writingId,
    retry: () => {
      setFailed(false);
      setRows(undefined);
      setAttempt(attempt + 1);
    },
    edit: (menuId: string, changes: Partial<MenuPrice>) => change(menuId, changes),
    write,
    remove: ({ menu }: MenuPriceRow) =>
      run(
        menu.id,
        async () => {
          await deleteMenuOverride(menu.id, productId ?? "");
          change(menu.id, { isAttached: false, ...OWN_PRICE, saved: OWN_PRICE });
          toast(tr("{{p0}} : retire du menu", { p0: menu.name }), "success");
        },
        "MenuPricesSection:delete",
        tr("Erreur retrait du menu"),
      ),
  };
}
