import type { ReactNode } from "react";
import type { Menu } from "@/back_office/shared/catalogue/menus";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { tr } from "@/i18n";
import { cn, ds, FilterLine } from "@/ui/kit";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";
import { subcategoryChips, topCategoryChips } from "./articleList";

interface ArticleFiltersProps {
  /** Begins the line. */
  lead: ReactNode;
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  menus: readonly Menu[];
  categoryId: string | undefined;
  onCategory: (id: string | undefined) => void;
  menuId: string | undefined;
  onMenu: (id: string | undefined) => void;
}

const Chip = ({ isChosen, onClick, children }: { isChosen: boolean; onClick: () => void; children: string }) => (
  <button
    type="button"
    aria-pressed={isChosen}
    onClick={onClick}
    className={cn(chip, isChosen ? chosenChip : otherChip)}
  >
    {children}
  </button>
);

export function ArticleFilters({
  lead,
  products,
  categories,
  menus,
  categoryId,
  onCategory,
  menuId,
  onMenu,
}: ArticleFiltersProps) {
  const top = topCategoryChips(categories, products);
  const below = subcategoryChips(categories, products, categoryId);

  return (
    <>
      <FilterLine className="gap-1.5">
        {lead}
        {menus.length > 0 && (
          <select
            title={tr("Filtrer par menu")}
            aria-label={tr("Filtrer par menu")}
            value={menuId ?? ""}
            onChange={(event) => onMenu(event.target.value || undefined)}
            className={cn(ds.select, "max-w-48")}
          >
            <option value="">{tr("Tous les menus")}</option>
            {menus.map(({ id, name }) => (
              <option key={id} value={id}>
                {tr("Menu :")} {name}
              </option>
            ))}
          </select>
        )}
        <Chip isChosen={categoryId === undefined} onClick={() => onCategory(undefined)}>
          {`${tr("Tous")} (${products.length})`}
        </Chip>
        {top.map(({ id, name, count }) => (
          <Chip key={id} isChosen={id === categoryId || id === below?.parentId} onClick={() => onCategory(id)}>
            {`${name} (${count})`}
          </Chip>
        ))}
      </FilterLine>
      {below && (
        <FilterLine className="gap-1.5">
          <Chip isChosen={categoryId === below.parentId} onClick={() => onCategory(below.parentId)}>
            {`${tr("Tout")} ${below.parentName}`}
          </Chip>
          {below.items.map(({ id, name, count }) => (
            <Chip key={id} isChosen={id === categoryId} onClick={() => onCategory(id)}>
              {`${name} (${count})`}
            </Chip>
          ))}
        </FilterLine>
      )}
    </>
  );
}
