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

  return {
    count: drafts.size,
    canSave: changes.length > 0 && !isSaving,
    isSaving,
    textOf: ({ id, price }: AdminOptionItem) => drafts.get(id) ?? plainPrice(price),
    isUnreadable: ({ id }: AdminOptionItem) => drafts.has(id) && !isTypedPrice(drafts.get(id)),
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

      setDrafts(new Map());
      toast(tr("{{p0}} prix modifie{{p1}}", { p0: changes.length, p1: changes.length > 1 ? "s" : "" }), "success");
      return true;
    },
  };
}

export type OptionPriceDrafts = ReturnType<typeof useOptionPriceDrafts>;
