/*
 * Shows one option group in a side panel, with a menu of extra actions and four tabs. The parent
 * holds both the group and the current view: a tab press goes up through onNavigate and comes back
 * as view, which picks the single tab body to mount. The tabs write to the server themselves and
 * then call onReload, so fresh data arrives through the group prop. The only state kept here is
 * whether the actions menu is open.
 */
import { ArrowLeft, Copy, EllipsisVertical, Info, ListChecks, Package, Scale, Trash2 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { type AdminCategory, type AdminProduct, formatCreatedAt } from "@/back_office/shared/catalogue/records";
import { SidePanel } from "@/back_office/shared/SidePanel";
import { tr } from "@/i18n";
import { useEscapeKey } from "@/ui/dialogs/useEscapeKey";
import { cn, ds, ModuleTabs, POSButton } from "@/ui/kit";
import { guardedNavigate } from "@/ui/unsaved";
import type { GroupTabProps } from "./groupTab";
import { OptionsItemsView } from "./items/OptionsItemsView";
import { OptionGroupAssignmentTab } from "./OptionGroupAssignmentTab";
import { OptionGroupInfosTab } from "./OptionGroupInfosTab";
import { OptionGroupRulesTab } from "./OptionGroupRulesTab";

export type GroupView = "main" | "options" | "assignment" | "rules";

interface OptionGroupDetailPanelProps extends GroupTabProps {
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
  view: GroupView;
  onNavigate: (view: GroupView) => void;
  onDelete: () => void;
  onDuplicate: () => void;
  onBack: () => void;
}

/**
 * The menu closes in three ways: Escape, a press outside the frame, or picking an entry. The
 * callbacks themselves belong to the parent.
 */
function OtherActions({ onDuplicate, onDelete }: Pick<OptionGroupDetailPanelProps, "onDuplicate" | "onDelete">) {
  const [isOpen, setOpen] = useState(false);
  const frame = useRef<HTMLDivElement>(null);
  // The hook gets a handler only while the menu is open, so a closed menu passes undefined.
  useEscapeKey(isOpen ? () => setOpen(false) : undefined);
  useEffect(() => {
    if (!isOpen) return;

    const onPress = (event: PointerEvent) => {
      // The frame wraps the toggle button as well as the menu. If a press on the button counted as
      // outside, pointerdown would close the menu and the click that follows would open it again.
      if (!(event.target instanceof Node && frame.current?.contains(event.target))) setOpen(false);
    };

    document.addEventListener("pointerdown", onPress);
    // Runs when isOpen changes and on unmount, so the document listener lives only as long as the
    // open menu.
    return () => document.removeEventListener("pointerdown", onPress);
  }, [isOpen]);
  const entry = (label: string, Icon: typeof Copy, run: () => void, className = "") => (
    <button
      type="button"
      role="menuitem"
      onClick={() => {
        // Closes first, so the menu is not left open over whatever the action brings up.
        setOpen(false);
        run();
      }}
      className={cn(
        "focus-halo flex h-11 w-full items-center gap-2 rounded-sm px-3 text-start text-sm font-semibold can-hover:bg-surface-2",
        className,
      )}
    >
      <Icon aria-hidden size={16} />
      {label}
    </button>
  );

  return (
    <div ref={frame} className="relative">
      <button
        type="button"
        aria-label={tr("Autres actions")}
        title={tr("Autres actions")}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className={ds.iconButton}
      >
        <EllipsisVertical aria-hidden size={20} />
      </button>
      {isOpen && (
        <div
          role="menu"
          className="absolute end-0 top-full z-20 w-48 rounded-md border border-border bg-surface p-1 shadow-float"
        >
          {entry(tr("Dupliquer"), Copy, onDuplicate)}
          {entry(tr("Supprimer"), Trash2, onDelete, "text-error")}
        </div>
      )}
    </div>
  );
}

/** One group of options: what it is, what is in it, who offers it, and how people choose. */
export function OptionGroupDetailPanel({
  group,
  categories,
  products,
  view,
  onNavigate,
  onDelete,
  onDuplicate,
  onReload,
  onBack,
}: OptionGroupDetailPanelProps) {
  const created = formatCreatedAt(group.createdAt);
  // A count of zero gives undefined, so an empty tab carries no "0".
  const badge = (count: number) =>
    count > 0 ? <span className="text-xs text-muted tabular-nums">{count}</span> : undefined;
  // The literal ids match GroupView, which lets onNavigate serve directly as the change handler.
  // The badge on the articles tab counts direct links only: a group offered through one category
  // and no article of its own shows none.
  const tabs = [
    { id: "main", label: tr("Infos"), icon: <Info aria-hidden size={16} /> },
    {
      id: "options",
      label: tr("Options"),
      icon: <ListChecks aria-hidden size={16} />,
      badge: badge(group.items.length),
    },
    {
      id: "assignment",
      label: tr("Articles"),
      icon: <Package aria-hidden size={16} />,
      badge: badge(group.products?.length ?? 0),
    },
    { id: "rules", label: tr("Regles"), icon: <Scale aria-hidden size={16} /> },
  ] as const;

  // Switching view unmounts the previous tab body, and edits held in that body's own state go with
  // it. The "Gérer" button of the first tab leads to the assignment view through guardedNavigate,
  // as does the back button that narrow screens show.
  return (
    <SidePanel
      title={group.name}
      subtitle={created && `${tr("Créé le")} ${created}`}
      actions={<OtherActions onDuplicate={onDuplicate} onDelete={onDelete} />}
      tabs={<ModuleTabs tabs={tabs} active={view} onChange={onNavigate} className="px-2" aria-label={group.name} />}
      shown={view}
      onClose={onBack}
      closeLabel={tr("Fermer le detail")}
    >
      <POSButton
        variant="ghost"
        size="sm"
        onClick={() => guardedNavigate(onBack)}
        className="-mt-2 mb-2 px-2 sm:hidden"
      >
        <ArrowLeft aria-hidden size={16} className="rtl:-scale-x-100" />
        {tr("Retour aux groupes")}
      </POSButton>
      {view === "main" && (
        <OptionGroupInfosTab
          group={group}
          categories={categories}
          products={products}
          onReload={onReload}
          onManage={() => guardedNavigate(() => onNavigate("assignment"))}
        />
      )}
      {view === "options" && <OptionsItemsView group={group} onReload={onReload} />}
      {view === "assignment" && (
        <OptionGroupAssignmentTab group={group} categories={categories} products={products} onReload={onReload} />
      )}
      {view === "rules" && <OptionGroupRulesTab group={group} onReload={onReload} />}
    </SidePanel>
  );
}
