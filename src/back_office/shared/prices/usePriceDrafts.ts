import { useState } from "react";
import { type Menu, type MenuProductOverride, upsertMenuOverride } from "@/back_office/shared/catalogue/menus";
import { isTypedPrice, parsePriceInput, plainPrice } from "@/back_office/shared/catalogue/prices";
import { updateProduct } from "@/back_office/shared/catalogue/products";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { useUnsavedGuard } from "@/ui/unsaved";

/** The menu whose price is edited; none for the product's own. */
export type PricedMenu = Pick<Menu, "id" | "name" | "productOverrides"> | undefined;

interface PriceDraft {
  productId: string;
  name: string;
  /** The menu in which the price was typed: another one may be shown by now. */
  menu: PricedMenu;
  text: string;
  price: number;
}

const keyOf = (productId: string, menu: PricedMenu) => `${menu?.id ?? ""}/${productId}`;
const newPrice = ({ text }: PriceDraft) => parsePriceInput(text);
const isChange = (draft: PriceDraft) => isTypedPrice(draft.text) && newPrice(draft) !== draft.price;

interface PriceDraftOptions {
  menu?: PricedMenu;
  onProductPrice: (productId: string, price: number) => void;
  onMenuPrice?: (menuId: string, override: MenuProductOverride) => void;
  failure: string;
}

export interface PriceDrafts {
  /** How many prices are being edited, changed or not. */
  count: number;
  /** The articles whose price cannot be read: it stays as it was typed until somebody mends it. */
  unreadable: readonly string[];
  canSave: boolean;
  isSaving: boolean;
  /** The text in the product's price field; none while its price only shows. */
  textOf: (productId: string) => string | undefined;
  start: (product: Pick<AdminProduct, "id" | "name" | "price">) => void;
  set: (productId: string, text: string) => void;
  cancel: (productId: string) => void;
  clear: () => void;
  /** Tells whether all of them were saved. */
  save: () => Promise<boolean>;
}

function successMessage(saved: readonly PriceDraft[]): string {
  const plural = saved.length > 1 ? "s" : "";
  const menus = new Set(saved.map(({ menu }) => menu?.name));
  const [name] = menus;
  if (menus.size === 1 && name)
    return tr('{{p0}} prix modifie{{p1}} pour le menu "{{p2}}"', { p0: saved.length, p1: plural, p2: name });
  return tr("{{p0}} prix modifie{{p1}}", { p0: saved.length, p1: plural });
}

/** Prices typed in a list and saved together. */
export function usePriceDrafts({ menu, onProductPrice, onMenuPrice, failure }: PriceDraftOptions): PriceDrafts {
  const [drafts, setDrafts] = useState<ReadonlyMap<string, PriceDraft>>(new Map());
  const [isSaving, setSaving] = useState(false);
  const edit = (change: (next: Map<string, PriceDraft>) => void) =>
    setDrafts((current) => {
      const next = new Map(current);
      change(next);
      return next;
    });
  const changes = [...drafts.values()].filter(isChange);
  const unreadable = [...drafts.values()].filter(({ text }) => !isTypedPrice(text));

  const write = async (draft: PriceDraft) => {
    const price = newPrice(draft);

    if (draft.menu) {
      // The price of an article that is hidden in the menu would not hold.
      const isHidden = draft.menu.productOverrides.some(
        ({ productId, isVisible }) => productId === draft.productId && isVisible === false,
      );

      onMenuPrice?.(
        draft.menu.id,
        await upsertMenuOverride(
          draft.menu.id,
          { productId: draft.productId, priceOverride: price, isVisible: true },
          { isVisible: !isHidden },
        ),
      );
    } else {
      await updateProduct(draft.productId, { price });
      onProductPrice(draft.productId, price);
    }
  };

  const save = async (): Promise<boolean> => {
    if (changes.length === 0) return unreadable.length === 0;
    setSaving(true);
    const results = await Promise.allSettled(changes.map(write));
    setSaving(false);
    const failed = changes.filter((_, index) => results[index]?.status === "rejected");
    const isLeft = (draft: PriceDraft) => failed.includes(draft) || unreadable.includes(draft);
    // What was refused stays to be sent again, and so does what was typed meanwhile.
    setDrafts((current) => new Map([...current].filter(([key, draft]) => drafts.get(key) !== draft || isLeft(draft))));
    if (failed.length > 0) toast(failure, "error");
    else toast(successMessage(changes), "success");
    return failed.length + unreadable.length === 0;
  };

  const clear = () => setDrafts(new Map());
  useUnsavedGuard(changes.length + unreadable.length > 0, save, clear);

  return {
    count: drafts.size,
    unreadable: unreadable.map(({ name }) => name),
    canSave: changes.length > 0 && !isSaving,
    isSaving,
    textOf: (productId) => drafts.get(keyOf(productId, menu))?.text,
    start: ({ id, name, price }) =>
      edit((next) => {
        const key = keyOf(id, menu);
        if (!next.has(key)) next.set(key, { productId: id, name, menu, text: plainPrice(price), price });
      }),
    set: (productId, text) =>
      edit((next) => {
        const draft = next.get(keyOf(productId, menu));
        if (draft) next.set(keyOf(productId, menu), { ...draft, text });
      }),
    cancel: (productId) => edit((next) => void next.delete(keyOf(productId, menu))),
    clear,
    save,
  };
}
