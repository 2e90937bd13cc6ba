import { Fragment, memo, useLayoutEffect, useRef } from "react";
import type { MenuCategory } from "@/core/menu/menu";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import {
  categoryAccentColor,
  categoryTabBadgeClass,
  categoryTabClass,
  subCategoryChipClass,
  subCategoryCountClass,
} from "./categoryLooks";
import { ScrollShadowColumn, ScrollShadowRow } from "./ScrollShadow";

export interface CategoryTabsProps {
  categories: readonly MenuCategory[];
  activeId: string | null;
  activeSubId?: string | null;
  onSelect: (id: string) => void;
  onSelectSub?: (id: string | null) => void;
  orientation?: "horizontal" | "vertical";
}

const subCategoriesOf = (category: MenuCategory | undefined): MenuCategory[] =>
  (category?.children ?? []).filter((child) => child.items.length > 0);

export const CategoryTabs = memo(function CategoryTabs({
  categories,
  activeId,
  activeSubId = null,
  onSelect,
  onSelectSub,
  orientation = "horizontal",
}: CategoryTabsProps) {
  const isVertical = orientation === "vertical";
  const Tab = isVertical ? ColumnTab : Pill;
  const subCategories = subCategoriesOf(categories.find((category) => category.id === activeId));
  const tabs = useRef<HTMLDivElement>(null);
  // On a small screen the last row that shows is half faded: what was chosen there comes up.
  useLayoutEffect(() => {
    tabs.current?.querySelector('[aria-pressed="true"]')?.scrollIntoView?.({ block: "nearest" });
  }, [activeId]);

  return (
    <div
      ref={tabs}
      data-taps="look"
      className={cn("flex min-h-0 flex-col gap-2", isVertical && "w-32 shrink-0 sm:w-36 lg:w-44")}
    >
      <ScrollShadowColumn
        className={cn(
          "flex scroll-py-8 gap-1.5",
          isVertical ? "flex-col" : "max-h-[27dvh] flex-wrap max-sm:-my-1 max-sm:gap-y-2 max-sm:py-1",
        )}
      >
        {categories.map((category, position) => (
          <Tab
            key={category.id}
            category={category}
            position={position}
            isActive={category.id === activeId}
            onSelect={onSelect}
          />
        ))}
      </ScrollShadowColumn>
      {onSelectSub && subCategories.length > 0 && (
        <ScrollShadowRow className="gap-1.5 max-sm:-my-1 max-sm:py-1">
          <SubCategoryChips subCategories={subCategories} activeId={activeSubId} onSelect={onSelectSub} />
        </ScrollShadowRow>
      )}
    </div>
  );
});

interface SubCategoryChipsProps {
  subCategories: readonly MenuCategory[];
  activeId: string | null;
  onSelect: (id: string | null) => void;
}

const SubCategoryChips = ({ subCategories, activeId, onSelect }: SubCategoryChipsProps) => (
  <>
    <button
      type="button"
      aria-pressed={!activeId}
      onClick={() => onSelect(null)}
      className={subCategoryChipClass(!activeId)}
    >
      {tr("Tous")}
    </button>
    {subCategories.map(({ id, name, items }) => (
      <button
        key={id}
        type="button"
        aria-pressed={id === activeId}
        onClick={() => onSelect(id)}
        className={subCategoryChipClass(id === activeId)}
      >
        {name}
        <span className={subCategoryCountClass(id === activeId)}>{items.length}</span>
      </button>
    ))}
  </>
);

/**
 * All of it in one line that scrolls sideways, the open category's own parts behind it: for a screen without the height
 * for more.
 */
export const CategoryLine = memo(function CategoryLine({
  categories,
  activeId,
  activeSubId = null,
  onSelect,
  onSelectSub,
}: Omit<CategoryTabsProps, "orientation">) {
  const line = useRef<HTMLDivElement>(null);
  // What it opens stands behind it, and after a search the line is new.
  useLayoutEffect(() => {
    line.current?.querySelector("[data-open]")?.scrollIntoView?.({ block: "nearest", inline: "start" });
  }, [activeId]);

  return (
    <div ref={line} data-taps="look" className="min-w-0 flex-1">
      <ScrollShadowRow className="scroll-px-10 gap-1.5">
        {categories.map((category, position) => {
          const isActive = category.id === activeId;
          const subCategories = isActive && onSelectSub ? subCategoriesOf(category) : [];

          return (
            <Fragment key={category.id}>
              <span data-open={isActive || undefined} className="shrink-0">
                <Pill category={category} position={position} isActive={isActive} onSelect={onSelect} />
              </span>
              {onSelectSub && subCategories.length > 0 && (
                <SubCategoryChips subCategories={subCategories} activeId={activeSubId} onSelect={onSelectSub} />
              )}
            </Fragment>
          );
        })}
      </ScrollShadowRow>
    </div>
  );
});

interface TabProps {
  category: MenuCategory;
  position: number;
  isActive: boolean;
  onSelect: (id: string) => void;
}

/** A name up to this length shows whole. One that may be cut off costs every frame a clip. */
const SHORT_NAME = 16;
const LINE_LENGTH = 10;

/** A long name takes two lines, so that more categories stand beside each other. */
function linesOf(name: string): string[] {
  const middle = name.length / 2;
  const spaces = [...name.matchAll(/ /g)].map(({ index }) => index + 1);
  const [nearest] = spaces.sort((a, b) => Math.abs(a - middle) - Math.abs(b - middle));
  return nearest && name.length > LINE_LENGTH ? [name.slice(0, nearest), name.slice(nearest)] : [name];
}

function Pill({ category, position, isActive, onSelect }: TabProps) {
  const subCount = subCategoriesOf(category).length;
  const accent = categoryAccentColor(position);

  return (
    <button
      type="button"
      title={category.name}
      aria-pressed={isActive}
      onClick={() => onSelect(category.id)}
      style={isActive ? { backgroundColor: accent, borderColor: accent } : undefined}
      className={cn(
        "touch-target focus-halo relative flex h-11 max-w-64 items-center gap-1.5 rounded-md border border-border ps-1.5 pe-2 text-start text-sm leading-4 max-sm:h-9 max-sm:text-[0.8125rem] font-bold whitespace-nowrap uppercase",
        isActive ? "text-white" : "bg-surface text-main can-hover:bg-surface-2 active:bg-surface-2",
      )}
    >
      <span
        aria-hidden
        className={cn("h-5 w-1 shrink-0 rounded-full", isActive && "bg-white")}
        style={isActive ? undefined : { backgroundColor: accent }}
      />
      <span className="min-w-0">
        {linesOf(category.name).map((line, index) => (
          <span key={index} className={cn("block", line.length > SHORT_NAME && "truncate")}>
            {line}
          </span>
        ))}
      </span>
      {subCount > 0 && (
        <span className={cn("text-xs tabular-nums", isActive ? "text-white" : "text-muted")}>{subCount}</span>
      )}
    </button>
  );
}

function ColumnTab({ category, isActive, onSelect }: TabProps) {
  const subCount = subCategoriesOf(category).length;

  return (
    <button
      type="button"
      aria-pressed={isActive}
      onClick={() => onSelect(category.id)}
      className={categoryTabClass(isActive)}
    >
      <span className="line-clamp-2 min-w-0 flex-1 break-words">{category.name}</span>
      {subCount > 0 && <span className={categoryTabBadgeClass(isActive)}>{subCount}</span>}
    </button>
  );
}
