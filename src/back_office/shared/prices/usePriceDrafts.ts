import { useState } from "react";
import type { Menu } from "@/back_office/shared/catalogue/menus";
import { isTypedPrice, parsePriceInput, plainPrice } from "@/back_office/shared/catalogue/prices";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";

/** The menu whose price is edited; none for the record's own. */
export type PricedMenu = Pick<Menu, "id" | "name" | "productOverrides"> | undefined;

/** An article, or an option of a group. */
export interface Priced {
  id: string;
  price: number;
}

export interface PriceDraft extends Priced {
  /** The menu in which the price was typed: another one may be shown by now. */
  menu: PricedMenu;
  text: string;
}

const keyOf = (id: string, menu: PricedMenu) => `${menu?.id ?? ""}/${id}`;
const newPrice = ({ text }: PriceDraft) => parsePriceInput(text);
const isChange = (draft: PriceDraft) => isTypedPrice(draft.text) && newPrice(draft) !== draft.price;

interface PriceDraftOptions {
  /** Everything that is there. What has been deleted has no price to save. */
  records: ReadonlyArray<{ id: string; name: string }>;
  menu?: PricedMenu;
  write: (draft: PriceDraft, price: number) => Promise<unknown>;
  /** Reads the list again, before the typed prices give way to it. */
  reload?: () => Promise<void>;
  failure: string;
}

export interface PriceDrafts {
  /** How many prices are being edited, changed or not. */
  count: number;
  /** The names of those whose price cannot be read: it stays as it was typed until somebody mends it. */
  unreadable: readonly string[];
  canSave: boolean;
  isSaving: boolean;
  /** The text in the price field; none while nobody has edited it. */
  textOf: (id: string) => string | undefined;
  start: (record: Priced) => void;
  set: (record: Priced, text: string) => void;
  cancel: (id: string) => void;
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
export function usePriceDrafts({ records, menu, write, reload, failure }: PriceDraftOptions): PriceDrafts {
  const [drafts, setDrafts] = useState<ReadonlyMap<string, PriceDraft>>(new Map());
  const [isSaving, setSaving] = useState(false);
  const edit = (change: (next: Map<string, PriceDraft>) => void) =>
    setDrafts((current) => {
      const next = new Map(current);
      change(next);
      return next;
    });
  const set = ({ id, price }: Priced, text: string) =>
    edit((next) => next.set(keyOf(id, menu), { ...(next.get(keyOf(id, menu)) ?? { id, price, menu }), text }));
  const names = new Map(records.map(({ id, name }) => [id, name]));
  const edited = [...drafts.values()].filter(({ id }) => names.has(id));
  const changes = edited.filter(isChange);
  const unreadable = edited.filter(({ text }) => !isTypedPrice(text));

  const save = async (): Promise<boolean> => {
    if (changes.length === 0) return unreadable.length === 0;

    setSaving(true);
    const results = await Promise.allSettled(changes.map((draft) => write(draft, newPrice(draft))));
    await reload?.();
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
  useUnsavedGuard(changes.length + unreadable.length > 0, isSaving ? stillSaving : save, clear);

  return {
    count: edited.length,
    unreadable: unreadable.map(({ id }) => names.get(id) ?? ""),
    canSave: changes.length > 0 && !isSaving,
    isSaving,
    textOf: (id) => drafts.get(keyOf(id, menu))?.text,
    start: (record) => {
      if (!drafts.has(keyOf(record.id, menu))) set(record, plainPrice(record.price));
    },
    set,
    cancel: (id) => edit((next) => void next.delete(keyOf(id, menu))),
    clear,
    save,
  };
}
