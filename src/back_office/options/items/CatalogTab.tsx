/*
 * Shows the option items as a searchable, sortable list and runs the work started from it:
 * editing, deleting, bulk actions and photos. The loaded items pass through the search, then the
 * group filter, then the sorting, and the result is what the rows show. The search text lives in
 * menuAdminUiStore, while the filter, the sorting and the open item are local. Writes end in a
 * reload instead of a change to the lists in memory.
 */
import { ImagePlus, Package, Plus } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { type FlatOptionItem, searchOptionItems } from "@/back_office/shared/catalogue/flatOptionItems";
import {
  fetchAllOptionItemsFlat,
  fetchOptionCatalog,
  type OptionCatalogEntry,
  updateCatalogEntry,
} from "@/back_office/shared/catalogue/optionCatalog";
import { fetchOptionGroups } from "@/back_office/shared/catalogue/optionGroups";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { BulkPhotoModal } from "@/back_office/shared/photos/BulkPhotoModal";
import { BulkActionBar } from "@/back_office/shared/selection/BulkActionBar";
import { FloatingBars } from "@/back_office/shared/selection/FloatingBars";
import { useSelection } from "@/back_office/shared/selection/useSelection";
import { SortableColumnHeader } from "@/back_office/shared/SortableColumnHeader";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr, trPlural } from "@/i18n";
import { cn, ds, EmptyState, PageBody, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { guardedNavigate } from "@/ui/unsaved";
import { CatalogItemEditor } from "./CatalogItemEditor";
import { CatalogRow, catalogColumns } from "./CatalogRow";
import {
  buildGroupFilterChips,
  type CatalogSortKey,
  type CatalogSortState,
  listedItems,
  nextSortState,
  resolveCatalogEntryId,
  sortCatalogItems,
} from "./catalogRows";
import { deleteItemCascade } from "./catalogWrites";
import { entryOnce, saveCatalogItem } from "./saveCatalogItem";
import { useCatalogBulkActions } from "./useCatalogBulkActions";

/**
 * Used until a first load has a value. Being one constant, it keeps `items` and `entries` the same
 * arrays from render to render.
 */
const NOTHING_YET: { items: FlatOptionItem[]; entries: OptionCatalogEntry[] } = { items: [], entries: [] };

/**
 * A function, so that the labels are translated at render time. In a narrow container the photo
 * head is only invisible, since its cell must still fill the column, while the groups head is
 * removed because the narrow grid has no column for it.
 */
const columns = (): Array<[key: CatalogSortKey, label: string, className: string]> => [
  ["photo", tr("Photo"), "@max-2xl:invisible"],
  ["name", tr("Nom"), ""],
  ["groups", tr("Groupes"), "@max-2xl:hidden"],
  ["price", tr("Prix"), "justify-end"],
];

/** The option items of the restaurant, each once, with its stock and the groups that offer it. */
export function CatalogTab() {
  // Together: without its entry an item would look as if nobody counted it.
  const catalog = useLoaded("items", async () => {
    // One failed request rejects the pair, so items are not listed without their entries.
    const [items, entries] = await Promise.all([fetchAllOptionItemsFlat(), fetchOptionCatalog()]);
    return { items: listedItems(items, entries), entries };
  });
  // Only the editor needs these, so the list does not wait for them. The filter chips are built
  // from the items themselves.
  const groups = useLoaded("groups", fetchOptionGroups);
  const search = useStore(menuAdminUiStore, (state) => state.search);
  const { confirm, dialog } = useAdminConfirm();
  // Holds sampleId values, the same ids that key the rows.
  const selection = useSelection();
  // Undefined until a head is clicked; the heads then receive the key "none", which matches no
  // column.
  const [sort, setSort] = useState<CatalogSortState>();
  const [groupId, setGroupId] = useState<string>();
  // Undefined while the editor is closed; without a sample it is open for a new item. `turn` is
  // the editor's key and grows with each opening, so choosing the same item again, or "Nouvel
  // item" twice, starts from a fresh draft.
  const [target, setTarget] = useState<{ sample?: FlatOptionItem; turn: number }>();
  const [isSaving, setSaving] = useState(false);
  const [showsPhotos, setShowsPhotos] = useState(false);
  // Tied to the error, so one failure is reported once and not at every render.
  useEffect(() => {
    if (!catalog.error) return;
    reportError("CatalogTab:fetchAllOptionItemsFlat", catalog.error);
    toast(tr("Liste des items partielle (catalogue uniquement)"), "info");
  }, [catalog.error]);

  const { items, entries } = catalog.value ?? NOTHING_YET;
  const { reload } = catalog;
  // Selected ids are looked up among all items, so a row hidden by the search or the filter still
  // takes part. An id whose item is gone after a reload is left out.
  const bulk = useCatalogBulkActions({
    selected: [...selection.ids].flatMap((id) => items.find(({ sampleId }) => sampleId === id) ?? []),
    entries,
    confirm,
    // The selection is cleared on success only. After a failure it stays, so the action can be
    // tried again on the same items.
    onDone: () => {
      selection.clear();
      reload();
    },
    onFailed: reload,
  });
  // A new turn remounts the editor and drops its draft, so the change goes through
  // guardedNavigate. With turn 3 open, the next opening gets 4.
  const open = (sample?: FlatOptionItem) =>
    guardedNavigate(() => setTarget((current) => ({ ...(sample ? { sample } : {}), turn: (current?.turn ?? 0) + 1 })));

  // The question names the number of groups that will lose the item, or leaves them out where
  // there are none.
  const remove = async (item: FlatOptionItem) => {
    const count = item.usedInGroups.length;
    const question =
      count === 0
        ? tr('Supprimer "{{p0}}" ?', { p0: item.name })
        : tr('Supprimer "{{p0}}" et le retirer de {{p1}} groupe{{p2}} ?', {
            p0: item.name,
            p1: count,
            p2: count > 1 ? "s" : "",
          });

    if (!(await confirm(tr("Supprimer"), question, "danger"))) return;

    try {
      await deleteItemCascade(item);
      toast(tr("Item supprime"), "success");
      // Closes the editor only if it shows the deleted item; another one being edited stays open.
      // It comes after the deletion, so a failed one leaves the panel alone.
      if (target?.sample?.sampleId === item.sampleId) setTarget(undefined);
    } catch (error) {
      reportError("CatalogTab:delete", error);
      toast(tr("Suppression impossible"), "error");
    }

    // Runs after a failure too, since the cascade may have got part of the way.
    reload();
  };

  // Turns the outcome into the yes or no that the editor waits for: errors are reported and shown
  // here, and come back as false so that the draft stays unsaved.
  const save = async (
    edited: Pick<Parameters<typeof saveCatalogItem>[0], "form" | "loaded" | "progress">,
  ): Promise<boolean> => {
    setSaving(true);

    try {
      // Gets the whole lists and not just the rows shown. The answer picks the message, and
      // "merged" means that an existing item was updated instead of a second one being made.
      const done = await saveCatalogItem({ ...edited, sample: target?.sample, items, entries });
      if (done === "merged")
        toast(
          tr(`Item "{{p0}}" existait deja — mis a jour au lieu d'etre duplique`, { p0: edited.form.name.trim() }),
          "info",
        );
      else toast(done === "created" ? tr("Item cree") : tr("Item modifie"), "success");
      return true;
    } catch (error) {
      reportError("CatalogTab:save", error);
      toast(tr("Erreur lors de la sauvegarde"), "error");
      return false;
    } finally {
      // Done for success and failure alike: the buttons are freed, and both lists are read again
      // because a failed save may have written some of its steps.
      setSaving(false);
      reload();
      groups.reload();
    }
  };

  const searched = searchOptionItems(items, search);
  // The group filter works on what the search left, and sorting comes last so that it handles only
  // the rows to be shown.
  const shown = sortCatalogItems(
    groupId ? searched.filter(({ usedInGroups }) => usedInGroups.some(({ id }) => id === groupId)) : searched,
    sort,
  );
  // Built before the group filter is applied. Otherwise picking one group would take away the
  // chips of groups that share no item with it.
  const chips = buildGroupFilterChips(searched);
  // Without an id it is the chip for all items, pressed while no group is chosen.
  const chip = (id: string | undefined, label: string) => (
    <button
      key={id ?? ""}
      type="button"
      aria-pressed={groupId === id}
      onClick={() => setGroupId(id)}
      className={cn(
        "focus-halo h-11 shrink-0 rounded-md border px-3 text-sm font-semibold",
        groupId === id ? "border-action-text bg-action/12 text-action-text" : "border-border bg-surface text-muted",
      )}
    >
      {label}
    </button>
  );
  // Spaces alone do not count as a search, so they change neither the count nor the text of the
  // empty list.
  const isSearching = search.trim() !== "";
  const empty = (
    <EmptyState
      icon={<Package size={40} />}
      title={isSearching ? tr("Aucun item trouvé") : tr("Aucun item")}
      description={
        isSearching
          ? tr("Essayez un autre nom ou vérifiez les fautes")
          : tr("Ajoutez une option ou créez-en depuis un groupe")
      }
    />
  );
  const sample = target?.sample;

  // If a search leaves 8 items and the chosen group has 3 of them, this gives "3/8". Without a
  // search it is the count before the group filter, and an ellipsis until the first load.
  const countText = () => {
    if (isSearching) return `${shown.length}/${searched.length}`;
    return catalog.value ? searched.length : "…";
  };

  // The photo dialog gets only items with a catalogId, because its write needs the id of an entry.
  // It works on all of them, whatever the search or the filter shows.
  return (
    <>
      <div className="relative flex min-w-0 flex-1">
        <PageBody className="pb-32 max-md:pb-80">
          <div className="flex flex-wrap items-center justify-between gap-2">
            <h2 className={ds.text.dialogTitle}>
              {tr("Items (")}
              {countText()})
            </h2>
            <div className="flex gap-2">
              <button
                type="button"
                title={tr("Photos en masse")}
                aria-label={tr("Photos en masse")}
                disabled={searched.length === 0}
                onClick={() => guardedNavigate(() => setShowsPhotos(true))}
                className={cn(ds.iconButton, "border border-border")}
              >
                <ImagePlus aria-hidden size={18} />
              </button>
              <POSButton variant="action" size="sm" onClick={() => open()} className="px-4">
                <Plus aria-hidden size={18} />
                {tr("Nouvel item")}
              </POSButton>
            </div>
          </div>
          {chips.length > 0 && (
            <div className="scrollbar-none flex gap-2 overflow-x-auto p-0.5">
              {chip(undefined, `${tr("Tous (")}${searched.length})`)}
              {chips.map(({ id, name, count }) => chip(id, `${name} (${count})`))}
            </div>
          )}
          <LoadedList of={{ ...catalog, value: catalog.value && shown }} empty={empty}>
            {(list) => (
              <div className="@container">
                <div className={cn(catalogColumns, "border-b border-border")}>
                  <span />
                  {columns().map(([key, label, className]) => (
                    <SortableColumnHeader<CatalogSortKey | "none">
                      key={key}
                      column={key}
                      label={label}
                      sort={sort ?? { key: "none", direction: "asc" }}
                      onSort={() => setSort(nextSortState(sort, key))}
                      className={className}
                    />
                  ))}
                </div>
                <ul>
                  {list.map((item) => (
                    <CatalogRow
                      key={item.sampleId}
                      item={item}
                      entry={entries.find(({ id }) => id === item.catalogId)}
                      isSelected={selection.ids.has(item.sampleId)}
                      isOpen={sample?.sampleId === item.sampleId}
                      onOpen={() => open(item)}
                      onSelect={() => selection.toggle(item.sampleId)}
                      onDelete={() => void remove(item)}
                    />
                  ))}
                </ul>
              </div>
            )}
          </LoadedList>
        </PageBody>
        <FloatingBars>
          <BulkActionBar
            count={selection.ids.size}
            countText={(count) => trPlural(count, "{{n}} élément sélectionné", "{{n}} éléments sélectionnés")}
            {...bulk}
            onClear={selection.clear}
          />
        </FloatingBars>
      </div>
      {target && (
        <CatalogItemEditor
          key={target.turn}
          entry={sample && entries.find(({ id }) => id === resolveCatalogEntryId(sample, entries))}
          sample={sample}
          optionGroups={groups}
          isSaving={isSaving}
          onSave={save}
          ensureEntryId={(row, progress) => entryOnce(progress, row, entries)}
          onStockSaved={reload}
          onClose={() => setTarget(undefined)}
        />
      )}
      {showsPhotos && (
        <BulkPhotoModal
          products={items.flatMap((item) => (item.catalogId ? [{ ...item, id: item.catalogId }] : []))}
          write={(id, image) => updateCatalogEntry(id, { image })}
          texts={{
            hint: tr('Glisse une photo sur un item ou clique pour selectionner. Ensuite "Enregistrer tout".'),
            allDone: tr("Tous les items ont une photo."),
            noneFound: tr("Aucun item correspondant."),
          }}
          onClose={() => setShowsPhotos(false)}
          onCompleted={reload}
        />
      )}
      {dialog}
    </>
  );
}
