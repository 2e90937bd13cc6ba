/*
 * Draws one option item as a row of the catalogue grid. The row keeps no state: selection, opening
 * and deletion are callbacks to the parent. The name button is stretched over the whole row by its
 * pseudo-element, and the controls that must stay clickable are raised above it. The group badges
 * are rendered twice, under the name for a narrow container and in a column for a wide one, with
 * CSS hiding one of the two.
 */
import { Pencil, SquareCheckBig, Trash2 } from "lucide-react";
import type { FlatOptionItem } from "@/back_office/shared/catalogue/flatOptionItems";
import type { OptionCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { frenchAmount } from "@/core/lib/money";
import { currencySymbol, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { OptionThumbnail } from "../shared/OptionThumbnail";
import { catalogItemStatus } from "./catalogRows";

interface CatalogRowProps {
  item: FlatOptionItem;
  /**
   * An item without an entry gets no "Désactivée" badge; only an entry with `active` off does.
   */
  entry: OptionCatalogEntry | undefined;
  /**
   * Ticked for the bulk actions, independent of `isOpen`, which marks the item shown in the
   * editor. A row can be both.
   */
  isSelected: boolean;
  isOpen: boolean;
  onOpen: () => void;
  onSelect: () => void;
  onDelete: () => void;
}

/** The same columns in the head and in every row. */
export const catalogColumns =
  "grid grid-cols-[44px_44px_minmax(0,1fr)_84px_44px] items-center gap-x-2 @2xl:grid-cols-[44px_60px_minmax(0,2fr)_minmax(0,3fr)_96px_136px]";

/**
 * A hollow ring stands for a temporary shortage and a filled dot for any other. The label says the
 * same in words for those who cannot see the difference.
 */
function StatusDot({ item, entry }: Pick<CatalogRowProps, "item" | "entry">) {
  const status = catalogItemStatus(item, entry);
  // An available item gets no mark, so the ones that need attention stand out.
  if (status === "available") return null;

  // Both are needed: a temporary status without an end date is shown as a plain shortage.
  const isTemporary = status === "temporary_unavailable" && Boolean(item.temporaryUnavailableUntil);
  const label = isTemporary ? tr("Rupture temporaire") : tr("Rupture");

  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={cn("size-3 shrink-0 rounded-full border-2 border-warning-solid", !isTemporary && "bg-warning-solid")}
    />
  );
}

/**
 * Returns the badges without a wrapper, so the caller's flex container has to space and wrap them.
 */
function Groups({ item }: Pick<CatalogRowProps, "item">) {
  if (item.usedInGroups.length === 0) return <span className="text-xs text-muted">{tr("Aucun groupe")}</span>;

  return item.usedInGroups.map(({ id, name, price }) => {
    // Prices are floating-point numbers, so tiny differences count as equal: 0.1 + 0.2 against 0.3
    // shows no price of its own. 2.6 against 2.5 does.
    const isOwnPrice = Math.abs(price - item.price) > 0.001;

    return (
      <span
        key={id}
        title={isOwnPrice ? `${name}${tr(" — prix specifique")}` : name}
        className={cn(ds.badge.base, ds.badge.neutral, "py-0.5")}
      >
        {name}
        {isOwnPrice && (
          <span className="text-action-text tabular-nums">
            {frenchAmount(price)}
            {currencySymbol()}
          </span>
        )}
      </span>
    );
  });
}

/**
 * In a narrow container the select and edit buttons are hidden, as the tick box and the row itself
 * do the same work. Deleting has no other way in, so its button stays.
 */
export function CatalogRow({ item, entry, isSelected, isOpen, onOpen, onSelect, onDelete }: CatalogRowProps) {
  const { name, price, image } = item;
  // The tooltip names the action alone; the aria-label adds the item, so that a screen reader can
  // tell the same button apart from row to row.
  const action = (title: string, Icon: typeof Pencil, run: () => void, className = "") => (
    <button
      type="button"
      title={title}
      aria-label={`${title} : ${name}`}
      onClick={run}
      className={cn(ds.iconButton, className)}
    >
      <Icon aria-hidden size={18} />
    </button>
  );

  // `relative` here bounds the stretched name button. A positioned element between the two would
  // shrink the clickable area to itself, and a new control in the row needs `relative z-1` to be
  // reached.
  return (
    <li
      className={cn(
        catalogColumns,
        "relative min-h-15 border-b border-border bg-surface py-1 can-hover:bg-surface-2",
        isSelected && "bg-action/8",
        isOpen && "inset-ring-2 inset-ring-action/40",
      )}
    >
      <label className="relative z-1 flex h-11 items-center justify-center">
        <input
          type="checkbox"
          aria-label={`${tr("Selectionner")} ${name}`}
          checked={isSelected}
          onChange={onSelect}
          className="size-5 accent-action"
        />
      </label>
      <OptionThumbnail image={image} />
      <div className="min-w-0">
        <p className="flex flex-wrap items-center gap-2">
          {/* The whole row opens the item; what has a work of its own lies above. */}
          <button
            type="button"
            onClick={onOpen}
            className="min-h-8 text-start text-sm font-semibold break-words outline-none after:absolute after:inset-0 focus-visible:after:outline-2 focus-visible:after:outline-action-text"
          >
            {name}
          </button>
          <StatusDot item={item} entry={entry} />
          {entry && !entry.active && (
            <span className={cn(ds.badge.base, ds.badge.neutral, "py-0.5")}>{tr("Désactivée")}</span>
          )}
        </p>
        <p className="flex flex-wrap gap-1 @2xl:hidden">
          <Groups item={item} />
        </p>
      </div>
      <p className="hidden flex-wrap gap-1 @2xl:flex">
        <Groups item={item} />
      </p>
      <span className="text-end text-sm font-semibold tabular-nums">
        {frenchAmount(price)} {currencySymbol()}
      </span>
      <span className="relative z-1 flex justify-end">
        {action(
          tr("Selectionner les items"),
          SquareCheckBig,
          onSelect,
          cn("@max-2xl:hidden", isSelected && "text-action-text"),
        )}
        {action(tr("Modifier"), Pencil, onOpen, "@max-2xl:hidden")}
        {action(tr("Supprimer"), Trash2, onDelete)}
      </span>
    </li>
  );
}
