import { useState } from "react";
import { updateOptionItem } from "@/back_office/shared/catalogue/optionGroups";
import { isTypedPrice, parsePriceInput, plainPrice } from "@/back_office/shared/catalogue/prices";
import type { AdminOptionItem } from "@/back_office/shared/catalogue/records";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";

/** The prices that are typed in a group, saved together. Whatever else is edited meanwhile leaves them alone. */
export function useOptionPriceDrafts(items: readonly AdminOptionItem[], onReload: () => Promise<void>) {
  const [drafts, setDrafts] = useState<ReadonlyMap<string, string>>(new Map());
  const [isSaving, setSaving] = useState(false);
  const changes = items.flatMap(({ id, price }) => {
    const next = parsePriceInput(drafts.get(id));
    return isTypedPrice(drafts.get(id)) && next !== price ? [{ id, price: next }] : [];
  });
  const isUnreadable = ({ id }: AdminOptionItem) => drafts.has(id) && !isTypedPrice(drafts.get(id));
  const unreadable = items.filter(isUnreadable);

  return {
    count: drafts.size,
    unreadable: unreadable.map(({ name }) => name),
    canSave: changes.length > 0 && !isSaving,
    isSaving,
    textOf: ({ id, price }: AdminOptionItem) => drafts.get(id) ?? plainPrice(price),
    isUnreadable,
    set: (id: string, text: string) => setDrafts((current) => new Map(current).set(id, text)),
    clear: () => setDrafts(new Map()),
    save: async (): Promise<boolean> => {
      if (changes.length === 0 || isSaving) return false;
      setSaving(true);
      const results = await Promise.allSettled(changes.map(({ id, price }) => updateOptionItem(id, { price })));
      const hasFailed = results.some(({ status }) => status === "rejected");
      await onReload();
      setSaving(false);

      if (hasFailed) {
        toast(tr("Erreur"), "error");
        return false;
      }

      // What cannot be read waits for somebody to mend it, and so does what was typed meanwhile.
      setDrafts(
        (current) =>
          new Map(
            [...current].filter(([id, text]) => drafts.get(id) !== text || unreadable.some((item) => item.id === id)),
          ),
      );
      toast(tr("{{p0}} prix modifie{{p1}}", { p0: changes.length, p1: changes.length > 1 ? "s" : "" }), "success");
      return unreadable.length === 0;
    },
  };
}

export type OptionPriceDrafts = ReturnType<typeof useOptionPriceDrafts>;
