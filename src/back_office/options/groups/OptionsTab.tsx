/*
 * Lists the option groups with search, and lets the user create, duplicate, delete and open them.
 * The catalogue lists come from one hook, while the search text and the request to create a group
 * come from a shared store. Only the id of the selected group is kept, and the group itself is
 * looked up in the loaded list, so each change must be followed by a reload to become visible.
 * Creating and duplicating end by opening the new group; deleting closes the panel.
 */
import { Plus, SlidersHorizontal } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import {
  createOptionGroup,
  deleteOptionGroup,
  duplicateOptionGroup,
} from "@/back_office/shared/catalogue/optionGroups";
import type { AdminOptionGroup } from "@/back_office/shared/catalogue/records";
import { useCatalogueLists } from "@/back_office/shared/catalogue/useCatalogueLists";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, EmptyState, ErrorRetry, PageBody, POSButton, SearchInput } from "@/ui/kit";
import { useLatestActions } from "@/ui/page/useLatestActions";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { guardedNavigate } from "@/ui/unsaved";
import { attachmentLabel, findGroups, groupAttachments } from "./attachments";
import { type GroupView, OptionGroupDetailPanel } from "./OptionGroupDetailPanel";
import { OptionTypeBadge } from "./OptionTypeBadge";

/**
 * Zero, one and many have separate texts: 0 gives "Aucune option", 1 gives "1 option" and 4 gives
 * "4 options".
 */
const optionCountLabel = (count: number): string => {
  if (count === 0) return tr("Aucune option");
  return count === 1 ? tr("1 option") : tr("{{p0}} options", { p0: count });
};

interface GroupRowProps {
  group: AdminOptionGroup;
  /**
   * An empty string means that nothing offers the group, and the row then shows a warning in its
   * place.
   */
  attached: string;
  isSelected: boolean;
  onSelect: () => void;
}

const GroupRow = ({ group, attached, isSelected, onSelect }: GroupRowProps) => (
  <li>
    <button
      type="button"
      aria-pressed={isSelected}
      onClick={onSelect}
      className={cn(
        ds.card,
        "focus-halo flex min-h-16 w-full flex-col items-start gap-1 px-4 py-2.5 text-start can-hover:bg-surface-2",
        isSelected && "inset-ring-2 inset-ring-action/40",
      )}
    >
      <span className="flex flex-wrap items-center gap-2">
        <span className="break-words font-semibold">{group.name}</span>
        <OptionTypeBadge type={group.type} />
      </span>
      <span className="text-sm text-muted">
        {optionCountLabel(group.items.length)} ·{" "}
        {attached || <span className="font-semibold text-warning">{tr("Non utilisé")}</span>}
      </span>
    </button>
  </li>
);

/** The groups of choices that are attached to articles, with one of them beside the list. */
export function OptionsTab() {
  const lists = useCatalogueLists(tr("Erreur chargement"));
  const { optionGroups: groups, categories, products, status, reload } = lists;
  const { confirm, confirmChoice, dialog } = useAdminConfirm();
  const search = useStore(menuAdminUiStore, (state) => state.search);
  const createIntent = useStore(menuAdminUiStore, (state) => state.createIntent);
  const [selectedId, setSelectedId] = useState<string>();
  const [view, setView] = useState<GroupView>("main");
  const [isCreating, setCreating] = useState(false);
  // Searched in the full list rather than the filtered one, so the panel stays open when the
  // search hides its row. After a reload it picks up the fresh group, and an id that is gone gives
  // undefined, which brings back the placeholder.
  const selected = groups.find(({ id }) => id === selectedId);

  // Resets the view too, so a newly opened group starts on its first tab and not on the one last
  // used.
  const select = (id: string | undefined) => {
    setSelectedId(id);
    setView("main");
  };

  // The reload must finish before the selection, because the new id can only be found once the
  // list contains it. The button is disabled meanwhile, and finally enables it again after a
  // failure as well.
  const create = async () => {
    setCreating(true);

    try {
      const group = await createOptionGroup({ name: tr("Nouveau groupe"), type: "SINGLE" });
      await reload();
      select(group.id);
    } catch {
      toast(tr("Erreur creation"), "error");
    } finally {
      setCreating(false);
    }
  };

  // The create function is new on each render, so the effect depends on actions instead of naming
  // it directly.
  const actions = useLatestActions({ create });
  const isReady = status === "ready";
  // A request made while the lists are loading stays in the store, and the effect runs again once
  // they are ready. It is cleared before creation starts, so that a later run does not find the
  // same request and make a second group.
  useEffect(() => {
    if (createIntent?.kind !== "customization" || !isReady) return;
    menuAdminUiStore.getState().clearCreateIntent(createIntent.id);
    void actions.create();
  }, [createIntent, isReady, actions]);

  const duplicate = async (group: AdminOptionGroup) => {
    const { products: ofProducts = [], categories: ofCategories = [] } = group;
    // A missing list counts as empty. Two articles and one category make 3 links and lead to the
    // question; with none there is nothing to ask, and the copy is made without links.
    const isLinked = ofProducts.length + ofCategories.length > 0;
    const question = tr(
      '"{{p0}}" est liee a {{p1}} article(s) et {{p2}} categorie(s). Rattacher la copie aux memes articles/categories ? Aucun article ne sera duplique.',
      { p0: group.name, p1: ofProducts.length, p2: ofCategories.length },
    );
    const choice = isLinked
      ? await confirmChoice(
          tr("Dupliquer la personnalisation"),
          question,
          tr("Rattacher aux memes liens"),
          tr("Copie sans liens"),
        )
      : "secondary";

    // Dismissing the dialog gives no choice, and nothing is copied. Otherwise "primary" attaches
    // the copy to the same articles and categories, and "secondary" leaves it unattached.
    if (!choice) return;

    try {
      const copy = await duplicateOptionGroup(group.id, choice === "primary", groups.length);
      await reload();
      select(copy.id);
      toast(tr("Groupe dupliqué"), "success");
    } catch {
      toast(tr("Erreur duplication"), "error");
    }
  };

  // Nothing happens unless the user confirms. The panel closes as soon as the deletion succeeds,
  // and the reload is not awaited, so trouble in refreshing the list is not reported as a failed
  // deletion.
  const remove = async ({ id, name }: AdminOptionGroup) => {
    if (!(await confirm(tr("Supprimer"), tr('Supprimer "{{p0}}" et tous ses choix ?', { p0: name }), "danger"))) return;

    try {
      await deleteOptionGroup(id);
      select(undefined);
      toast(tr("Groupe supprime"), "success");
      void reload();
    } catch {
      toast(tr("Erreur"), "error");
    }
  };

  // Filtering resolves the attachments of the groups it tests, so the result is kept until the
  // lists or the search text change.
  const shown = useMemo(() => findGroups(groups, categories, products, search), [groups, categories, products, search]);

  // Loading and failure are tested before the empty case; otherwise "Aucun groupe" would appear
  // while the lists are still on their way.
  const list = () => {
    if (status === "loading") return <PlaceholderRows count={3} />;
    if (status === "failed") return <ErrorRetry onRetry={() => void reload()} />;
    if (shown.length === 0) return <EmptyState icon={<SlidersHorizontal size={40} />} title={tr("Aucun groupe")} />;

    return (
      <ul className="flex flex-col gap-2">
        {shown.map((group) => (
          <GroupRow
            key={group.id}
            group={group}
            attached={attachmentLabel(groupAttachments(group, categories, products))}
            isSelected={group.id === selectedId}
            onSelect={() => guardedNavigate(() => select(group.id))}
          />
        ))}
      </ul>
    );
  };

  // The key on the panel remounts it for another group, so edits typed for one cannot show up in
  // the next. Selecting, creating and duplicating go through guardedNavigate, while deleting
  // relies on its own confirmation.
  return (
    <>
      <PageBody>
        <div className="flex flex-wrap items-center gap-2">
          <SearchInput
            value={search}
            onChange={menuAdminUiStore.getState().setSearch}
            onClear={() => menuAdminUiStore.getState().setSearch("")}
            placeholder={tr("Rechercher des personnalisations")}
            containerClassName="min-w-48 flex-1"
          />
          <POSButton
            variant="action"
            size="sm"
            disabled={isCreating}
            onClick={() => guardedNavigate(() => void create())}
            className="px-4"
          >
            <Plus aria-hidden size={18} />
            {tr("Creer une personnalisation")}
          </POSButton>
        </div>
        {list()}
      </PageBody>
      {selected ? (
        <OptionGroupDetailPanel
          key={selected.id}
          group={selected}
          categories={categories}
          products={products}
          view={view}
          onNavigate={setView}
          onDelete={() => void remove(selected)}
          onDuplicate={() => guardedNavigate(() => void duplicate(selected))}
          onReload={reload}
          onBack={() => select(undefined)}
        />
      ) : (
        <aside className="flex w-80 shrink-0 items-center justify-center border-s border-border p-6 text-center text-sm text-muted max-lg:hidden">
          {tr("Selectionnez un groupe ou creez-en un nouveau")}
        </aside>
      )}
      {dialog}
    </>
  );
}
