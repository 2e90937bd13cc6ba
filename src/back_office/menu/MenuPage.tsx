import {
  ArrowDownUp,
  FileJson,
  FileSpreadsheet,
  FolderTree,
  ImagePlus,
  Languages,
  LayoutGrid,
  LoaderCircle,
  type LucideIcon,
  Package,
  SlidersHorizontal,
  Ticket,
  UtensilsCrossed,
} from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { fetchMenuCounts, type MenuCounts } from "@/back_office/shared/catalogue/menuOverview";
import { menuAdminUiStore, type MenuSection } from "@/back_office/shared/menuAdminUiStore";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { reportError } from "@/core/errors/reportError";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { cn, ds, ModuleHeader, ModuleTabs, SearchInput } from "@/ui/kit";
import { LazyPage } from "@/ui/page/LazyPage";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { guardedNavigate } from "@/ui/unsaved";
import { offeredSections, tabsOf } from "./menuTabs";
import { MenuTool, type MenuToolName } from "./tools/MenuTool";
import { useMenuPlace } from "./useMenuPlace";

const SECTIONS: Record<MenuSection, { label: () => string; icon: LucideIcon }> = {
  overview: { label: () => tr("Apercu"), icon: LayoutGrid },
  menus: { label: () => tr("Menus"), icon: UtensilsCrossed },
  formulas: { label: () => tr("Formules"), icon: Ticket },
  categorization: { label: () => tr("Categorisation"), icon: FolderTree },
  articles: { label: () => tr("Catalogue"), icon: Package },
  customizations: { label: () => tr("Personnalisations"), icon: SlidersHorizontal },
};

function OrganizeBanner() {
  return (
    <div
      role="status"
      className="flex shrink-0 animate-rise-in flex-wrap items-center justify-between gap-2 bg-warning-solid/15 px-4 py-1 text-sm font-semibold text-warning md:px-6"
    >
      {tr("Mode organisation actif — utilisez les poignees pour deplacer.")}
      <button
        type="button"
        onClick={() => menuAdminUiStore.getState().setOrganize(false)}
        className={cn(ds.button.base, ds.button.secondary, ds.focusRing, "h-11 px-4")}
      >
        {tr("Terminer")}
      </button>
    </div>
  );
}

const SavingIndicator = () => (
  <p
    role="status"
    className="pointer-events-none fixed end-4 bottom-[calc(var(--caisse-bottom-nav-clearance,0px)+16px)] z-40 flex items-center gap-2 rounded-full bg-main px-4 py-2 text-sm font-semibold text-background shadow-float"
  >
    <LoaderCircle aria-hidden size={16} className="animate-spin" />
    {tr("Sauvegarde...")}
  </p>
);

interface ToolbarProps {
  onTool: (tool: MenuToolName) => void;
  isBusy: boolean;
}

function Toolbar({ onTool, isBusy }: ToolbarProps) {
  const search = useStore(menuAdminUiStore, (state) => state.search);
  const organizeMode = useStore(menuAdminUiStore, (state) => state.organizeMode);
  const { setSearch, toggleOrganize } = menuAdminUiStore.getState();
  const { can } = usePermissions();
  const organizeLabel = organizeMode ? tr("Terminer l organisation") : tr("Reorganiser (drag and drop)");
  const tools = [
    { name: "photos", icon: ImagePlus, title: tr("Photos en lot") },
    { name: "translation", icon: Languages, title: tr("Traduction IA en masse") },
    { name: "csv", icon: FileSpreadsheet, title: tr("Importer un CSV"), label: tr("CSV") },
    { name: "catalogue", icon: FileJson, title: tr("Importer un catalogue (JSON)"), label: tr("Importer") },
  ] as const;
  const searchField = (
    <SearchInput
      value={search}
      onChange={setSearch}
      onClear={() => setSearch("")}
      placeholder={tr("Rechercher...")}
      containerClassName="min-w-44 flex-1 md:max-w-xs"
    />
  );

  // Whoever sees to the offers alone has nothing to sort or to import.
  if (!can("manage_menu")) return searchField;

  return (
    <div className="flex flex-wrap items-center gap-2 max-sm:scrollbar-none max-sm:-mx-4 max-sm:-my-1 max-sm:w-screen max-sm:flex-nowrap max-sm:overflow-x-auto max-sm:px-4 max-sm:py-1">
      {searchField}
      <button
        type="button"
        title={organizeLabel}
        aria-label={organizeLabel}
        aria-pressed={organizeMode}
        onClick={toggleOrganize}
        className={cn(
          ds.iconButton,
          "border border-border",
          organizeMode && "border-action-text bg-action/12 text-action-text",
        )}
      >
        <ArrowDownUp aria-hidden size={18} />
      </button>
      {tools.map(({ name, icon: Icon, title, ...tool }) => (
        <button
          key={name}
          type="button"
          title={title}
          aria-label={title}
          disabled={isBusy}
          onClick={() => onTool(name)}
          className={cn(
            ds.iconButton,
            "border border-border",
            "label" in tool && "w-auto gap-2 px-3 text-sm font-semibold",
          )}
        >
          <Icon aria-hidden size={18} />
          {"label" in tool && tool.label}
        </button>
      ))}
    </div>
  );
}

/** What the restaurant sells, in its owner's hands. The tabs share the toolbar's search and the mode of dragging. */
export function MenuPage() {
  const { section, tab, show } = useMenuPlace();
  const organizeMode = useStore(menuAdminUiStore, (state) => state.organizeMode);
  const isReordering = useStore(menuAdminUiStore, (state) => state.isReordering);
  const [counts, setCounts] = useState<MenuCounts>();
  const [refreshes, setRefreshes] = useState(0);
  const [tool, setTool] = useState<MenuToolName>();

  /** The server tells of every change of the menu, this till's own ones too. */
  const menuChanges = useStore(ConnectionStore, (state) => state.menuRefreshTick);

  useEffect(() => {
    let isOld = false;
    fetchMenuCounts().then(
      (read) => void (isOld || setCounts(read)),
      (error: unknown) => reportError("MenuPage:countsRefreshFailed", error),
    );

    return () => {
      isOld = true;
    };
  }, [section, refreshes, menuChanges]);

  const tabs = tabsOf(section);

  return (
    <div className="flex h-full flex-col bg-background text-main">
      <ModuleHeader
        title={tr("Menu")}
        settings="menu"
        aria-label={tr("Sections du menu")}
        active={section}
        onChange={(next) => show(next)}
        tabs={offeredSections().map((id) => {
          const { label, icon: Icon } = SECTIONS[id];
          return { id, label: label(), icon: <Icon aria-hidden size={16} /> };
        })}
      />
      {organizeMode && <OrganizeBanner />}
      <div className="flex shrink-0 flex-wrap items-center justify-between gap-x-4 border-b border-border px-4 py-1 md:px-6">
        <Toolbar onTool={(name) => guardedNavigate(() => setTool(name))} isBusy={tool !== undefined} />
        {tabs.length > 1 && (
          <ModuleTabs
            className="max-lg:-mx-3"
            active={tab?.id ?? ""}
            onChange={(id) => show(section, id)}
            tabs={tabs.map(({ id = "", label, count }) => ({
              id,
              label: label?.(),
              badge: counts && <span className="text-xs text-muted tabular-nums">{(count && counts[count]) ?? 0}</span>,
            }))}
          />
        )}
      </div>
      {tab && (
        <div
          key={`${section}/${tab.id}/${tab.remounts ? refreshes : 0}`}
          className="relative flex min-h-0 flex-1 animate-rise-in"
        >
          <LazyPage
            component={tab.component}
            fallback={
              <div className="flex-1 p-4 md:p-6">
                <PlaceholderRows count={4} />
              </div>
            }
          />
        </div>
      )}
      {tool && (
        <MenuTool name={tool} onClose={() => setTool(undefined)} onChanged={() => setRefreshes((count) => count + 1)} />
      )}
      {isReordering && <SavingIndicator />}
    </div>
  );
}
