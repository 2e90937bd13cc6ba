import { Clock, Plus, UtensilsCrossed } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { deleteMenu, type Menu, readMenuEntries, reorderMenus } from "@/back_office/shared/catalogue/menus";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { SortableItem, SortableList } from "@/back_office/shared/SortableList";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, EmptyState, ErrorRetry, PageBody, POSButton } from "@/ui/kit";
import { useLatestActions } from "@/ui/page/useLatestActions";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { guardedNavigate } from "@/ui/unsaved";
import { useCatalogueLists } from "../../shared/catalogue/useCatalogueLists";
import { AvailabilitySimulator } from "./AvailabilitySimulator";
import { MenuEditorPanel } from "./MenuEditorPanel";
import { menuColumns, MenuRow } from "./MenuRow";
import { countMenuProducts } from "./menuSelectionForm";
import { duplicateMenu } from "./saveMenu";

/** The menus of the restaurant, with the hours at which each is in force. */
export function MenusTab() {
  const lists = useCatalogueLists(tr("Erreur de chargement"));
  const { menus, categories, products, status, reload } = lists;
  const { confirm, dialog } = useAdminConfirm();
  const createIntent = useStore(menuAdminUiStore, (state) => state.createIntent);
  const editMenuIntent = useStore(menuAdminUiStore, (state) => state.editMenuIntent);
  const [target, setTarget] = useState<{ menu?: Menu }>();
  const [isSimulating, setSimulating] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const { open } = useLatestActions({ open: (menu?: Menu) => guardedNavigate(() => setTarget(menu ? { menu } : {})) });

  useEffect(() => {
    if (createIntent?.kind !== "menu" || status !== "ready") return;
    menuAdminUiStore.getState().clearCreateIntent(createIntent.id);
    open();
  }, [createIntent, status, open]);
  useEffect(() => {
    if (!editMenuIntent || status !== "ready") return;
    menuAdminUiStore.getState().clearEditMenuIntent(editMenuIntent.id);
    const menu = menus.find(({ id }) => id === editMenuIntent.menuId);
    if (menu) open(menu);
  }, [editMenuIntent, status, menus, open]);

  const run = async (work: () => Promise<unknown>, success: string, failure: string) => {
    setBusy(true);

    try {
      await work();
      toast(success, "success");
    } catch {
      toast(failure, "error");
    } finally {
      setBusy(false);
      void reload();
    }
  };

  const reorder = async (next: Menu[]) => {
    lists.setMenus(() => next);

    try {
      await reorderMenus(next.map(({ id }) => id));
    } catch {
      toast(tr("Erreur reorder"), "error");
      void reload();
    }
  };

  const remove = async ({ id, name }: Menu) => {
    const question = tr(
      'Le menu "{{p0}}" et ses liens vers les categories seront supprimes (les categories elles-memes restent).',
      { p0: name },
    );

    if (!(await confirm(tr("Supprimer ce menu ?"), question, "danger"))) return;
    if (target?.menu?.id === id) setTarget(undefined);
    await run(() => deleteMenu(id), tr("Menu supprime"), tr("Erreur"));
  };

  const duplicate = (menu: Menu) =>
    run(
      async () => duplicateMenu(menu, await readMenuEntries(menu)),
      tr('"{{p0}}" duplique', { p0: menu.name }),
      tr("Erreur duplication menu"),
    );

  const list = () => {
    if (status === "loading") return <PlaceholderRows count={4} />;
    if (status === "failed") return <ErrorRetry onRetry={() => void reload()} />;

    if (menus.length === 0) {
      return (
        <EmptyState
          icon={<UtensilsCrossed size={40} />}
          title={tr("Aucun menu configure.")}
          description={tr(
            'Cree un menu pour grouper plusieurs categories sous un meme cadre temporel (ex : "Menu Midi" 12h-14h, "Menu Brunch" dimanche 11h-15h).',
          )}
        />
      );
    }

    return (
      <div className="@container">
        <div aria-hidden className={cn("hidden ps-11 pe-2 pb-1 text-xs font-semibold text-muted", menuColumns)}>
          <span>{tr("Nom")}</span>
          <span>{tr("Horaires")}</span>
          <span>{tr("Categories")}</span>
          <span>{tr("Articles")}</span>
        </div>
        <SortableList
          items={menus}
          onReorder={(next) => void reorder(next)}
          className="flex flex-col gap-2"
          renderItem={(menu) => (
            <SortableItem id={menu.id} className="rounded-lg border border-border bg-surface">
              <MenuRow
                menu={menu}
                productCount={countMenuProducts(menu, { categories, products })}
                isBusy={isBusy}
                onOpen={() => open(menu)}
                onDuplicate={() => void duplicate(menu)}
                onDelete={() => void remove(menu)}
              />
            </SortableItem>
          )}
        />
      </div>
    );
  };

  return (
    <>
      <PageBody>
        <div className="flex flex-wrap items-center justify-between gap-2">
          <h2 className={cn(ds.text.dialogTitle, "flex items-center gap-2")}>
            <UtensilsCrossed aria-hidden size={20} />
            {tr("Menus & horaires")}{" "}
            {status !== "failed" && <span className="text-muted tabular-nums">({menus.length})</span>}
          </h2>
          <div className="flex gap-2">
            <POSButton
              variant={isSimulating ? "action" : "secondary"}
              size="sm"
              title={tr("Simuler la disponibilite")}
              aria-pressed={isSimulating}
              onClick={() => setSimulating(!isSimulating)}
              className="px-4"
            >
              <Clock aria-hidden size={16} />
              {tr("Simuler")}
            </POSButton>
            <POSButton variant="action" size="sm" onClick={() => open()} className="px-4">
              <Plus aria-hidden size={18} />
              {tr("Nouveau menu")}
            </POSButton>
          </div>
        </div>
        {isSimulating && (
          <AvailabilitySimulator
            menus={menus}
            categories={categories}
            products={products}
            onClose={() => setSimulating(false)}
          />
        )}
        {list()}
      </PageBody>
      {target && (
        <MenuEditorPanel
          key={target.menu?.id ?? "new"}
          menu={target.menu}
          categories={categories}
          products={products}
          onClose={() => setTarget(undefined)}
          onSaved={() => {
            setTarget(undefined);
            void reload();
          }}
        />
      )}
      {dialog}
    </>
  );
}
