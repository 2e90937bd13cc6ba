import { useEffect, useState } from "react";
import {
  createCatalogEntry,
  fetchAllOptionItemsFlat,
  fetchOptionCatalog,
} from "@/back_office/shared/catalogue/optionCatalog";
import { deleteOptionItem, reorderOptionItems, updateOptionItem } from "@/back_office/shared/catalogue/optionGroups";
import { fetchAdminProducts } from "@/back_office/shared/catalogue/products";
import type { AdminOptionItem } from "@/back_office/shared/catalogue/records";
import { PanelTabs } from "@/back_office/shared/PanelTabs";
import { PriceDraftBar } from "@/back_office/shared/prices/PriceField";
import { usePriceDrafts } from "@/back_office/shared/prices/usePriceDrafts";
import { SortableItem, SortableList } from "@/back_office/shared/SortableList";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { useLoaded } from "@/ui/page/useLoaded";
import type { GroupTabProps } from "../groupTab";
import { AdHocOptionRow } from "./AdHocOptionRow";
import { OptionItemRow, type OptionSubTab } from "./OptionItemRow";
import { OptionItemSearchPanel } from "./OptionItemSearchPanel";
import { useAddOption } from "./useAddOption";

/** The options of a group, in the order in which the till offers them. */
export function OptionsItemsView({ group, onReload }: GroupTabProps) {
  const { items } = group;
  const [subTab, setSubTab] = useState<OptionSubTab>("general");
  const { confirm, confirmChoice, dialog } = useAdminConfirm();
  const { isAdding, add } = useAddOption(group.id, confirmChoice, onReload);
  const drafts = usePriceDrafts({
    records: items,
    write: ({ id }, price) => updateOptionItem(id, { price }),
    reload: onReload,
    failure: tr("Erreur"),
  });
  const products = useLoaded("products", () => fetchAdminProducts({ includeSystem: true }));
  const flat = useLoaded("flat-items", async () => {
    // Read for the till that loses its server later.
    void fetchOptionCatalog().catch(() => undefined);
    return fetchAllOptionItemsFlat();
  });
  const unread = [products, flat].filter(({ error }) => error !== undefined && error !== null);
  const failed = unread.length > 0 ? unread : undefined;
  useEffect(() => {
    if (flat.error) reportError("OptionsItemsView:fetchAllOptionItemsFlat", flat.error);
  }, [flat.error]);

  const change = async (work: () => Promise<unknown>, success?: string, failure = tr("Erreur")): Promise<boolean> => {
    try {
      await work();
      if (success) toast(success, "success");
      await onReload();
      return true;
    } catch {
      toast(failure, "error");
      return false;
    }
  };

  const setImage = async ({ id }: AdminOptionItem, image: string | null) => {
    try {
      await updateOptionItem(id, { image });
    } catch (error) {
      toast(tr("Erreur"), "error");
      throw error;
    }

    toast(image ? tr("Image mise a jour") : tr("Image retiree"), "success");
    await onReload();
  };

  const remove = async ({ id }: AdminOptionItem) => {
    if (await confirm(tr("Supprimer"), tr("Supprimer cette option ?"), "danger"))
      await change(() => deleteOptionItem(id));
  };

  const saveToCatalogue = ({ id, name, price, image }: AdminOptionItem) =>
    change(
      async () => {
        const entry = await createCatalogEntry({ name, price, image });
        await updateOptionItem(id, { catalogId: entry.id });
        await fetchOptionCatalog();
      },
      tr("Ajouté au catalogue"),
      tr("Échec sauvegarde catalogue (nom déjà utilisé ?)"),
    );
  const subTabs = [
    { id: "general", label: tr("Generalites") },
    { id: "prix", label: tr("Prix") },
    { id: "defaults", label: group.type === "QUANTITY" ? tr("Quantites") : tr("Defauts") },
  ] as const;

  return (
    <div className="flex flex-col gap-3">
      <OptionItemSearchPanel
        items={items}
        flatItems={flat.value ?? []}
        products={products.value ?? []}
        isReady={products.value !== undefined && flat.value !== undefined}
        onRetry={failed && (() => failed.forEach(({ reload }) => reload()))}
        isAdding={isAdding}
        onAdd={add}
      />
      <AdHocOptionRow onAdd={add} />
      <PanelTabs label={tr("Options")} tabs={subTabs} active={subTab} onChange={setSubTab} />
      {items.length === 0 && <p className="text-sm text-muted">{tr("Aucune option.")}</p>}
      <SortableList
        items={items}
        onReorder={(next) =>
          void change(
            () =>
              reorderOptionItems(
                group.id,
                next.map(({ id }) => id),
              ),
            undefined,
            tr("Erreur reordonnement"),
          )
        }
        className="flex flex-col gap-2"
        renderItem={(item) => (
          <SortableItem id={item.id} className="rounded-md border border-border bg-surface">
            <OptionItemRow
              item={item}
              group={group}
              product={products.value?.find(({ id }) => id === item.productId)}
              subTab={subTab}
              drafts={drafts}
              onChange={(changes) => change(() => updateOptionItem(item.id, changes))}
              onImage={(image) => setImage(item, image)}
              onRemove={() => void remove(item)}
              onSaveToCatalogue={() => void saveToCatalogue(item)}
            />
          </SortableItem>
        )}
      />
      <div className="sticky bottom-0 z-10 flex justify-center empty:hidden">
        <PriceDraftBar drafts={drafts} />
      </div>
      {dialog}
    </div>
  );
}
