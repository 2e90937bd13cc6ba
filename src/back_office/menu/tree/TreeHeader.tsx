import { Check, ChevronDown, ChevronsDownUp, ChevronsUpDown, Plus } from "lucide-react";
import { useRef, useState } from "react";
import type { Menu } from "@/back_office/shared/catalogue/menus";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { tr } from "@/i18n";
import { PickerPopover } from "@/ui/date";
import { cn, ds, POSButton } from "@/ui/kit";
import type { CategoryTreeModel } from "./categoryTree";
import { articleCount } from "./TreeCategoryCard";

function MenuFilterDropdown({ menus, selected }: { menus: readonly Menu[]; selected: Menu | undefined }) {
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const choices = [{ id: null, name: tr("Tous les menus") }, ...menus];

  return (
    <>
      <button
        ref={anchor}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="focus-halo flex min-h-11 min-w-0 items-center gap-2 rounded-sm"
      >
        <span className={cn(ds.text.dialogTitle, "truncate")}>{selected?.name ?? tr("Tous les menus")}</span>
        <ChevronDown aria-hidden size={18} className={cn("shrink-0 transition-transform", isOpen && "rotate-180")} />
      </button>
      {isOpen && (
        <PickerPopover anchor={anchor} label={tr("Menus")} onClose={() => setOpen(false)}>
          <div role="listbox" aria-label={tr("Menus")} className="max-w-80 min-w-55 p-1">
            {choices.map(({ id, name }, index) => (
              <button
                key={id}
                type="button"
                role="option"
                aria-selected={id === (selected?.id ?? null)}
                onClick={() => {
                  menuAdminUiStore.getState().setFilterMenuId(id);
                  setOpen(false);
                }}
                className={cn(
                  "focus-halo flex min-h-11 w-full items-center gap-2 rounded-sm px-3 text-start text-sm can-hover:bg-surface-2",
                  index === 1 && "border-t border-border",
                )}
              >
                <span className="min-w-0 flex-1 break-words">{name}</span>
                {id === (selected?.id ?? null) && <Check aria-hidden size={16} className="text-action-text" />}
              </button>
            ))}
          </div>
        </PickerPopover>
      )}
    </>
  );
}

/** The menu that is looked at, and how much there is of it. */
export const OverviewMenuHeader = ({ menus, tree }: { menus: readonly Menu[]; tree: CategoryTreeModel }) => (
  <div className="flex flex-wrap items-center justify-between gap-x-4">
    <MenuFilterDropdown menus={menus} selected={tree.selectedMenu} />
    <p className="text-sm text-muted tabular-nums">
      {tree.cards.length} {tree.cards.length > 1 ? tr("categories") : tr("categorie")} ·{" "}
      {articleCount(tree.displayedProducts.length)}
    </p>
  </div>
);

interface TreeToolbarProps {
  canExpand: boolean;
  allExpanded: boolean;
  onToggleAll: () => void;
  onAdd: () => void;
}

export function TreeToolbar({ canExpand, allExpanded, onToggleAll, onAdd }: TreeToolbarProps) {
  const Icon = allExpanded ? ChevronsDownUp : ChevronsUpDown;

  return (
    <div className="flex items-center justify-between gap-2">
      {canExpand ? (
        <POSButton variant="ghost" size="sm" data-taps="choose" data-meaning={allExpanded} onClick={onToggleAll}>
          <Icon aria-hidden size={16} />
          {allExpanded ? tr("Tout plier") : tr("Tout deplier")}
        </POSButton>
      ) : (
        <span />
      )}
      <POSButton variant="action" size="sm" onClick={onAdd} className="px-4">
        <Plus aria-hidden size={18} />
        {tr("Ajouter")}
      </POSButton>
    </div>
  );
}
