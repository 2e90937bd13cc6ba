import { Copy, Pencil, Trash2, UtensilsCrossed } from "lucide-react";
import type { Menu } from "@/back_office/shared/catalogue/menus";
import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { formatMenuDays } from "./availability";
import { MenuScheduleTimeline } from "./MenuScheduleTimeline";

interface MenuRowProps {
  menu: Menu;
  productCount: number;
  isBusy: boolean;
  onOpen: () => void;
  onDuplicate: () => void;
  onDelete: () => void;
}

/** The columns of the list, and of its headings. */
export const menuColumns =
  "@2xl:grid @2xl:grid-cols-[minmax(0,2fr)_7rem_minmax(0,1fr)_4rem_8.25rem] @2xl:items-center @2xl:gap-3";

export function MenuRow({ menu, productCount, isBusy, onOpen, onDuplicate, onDelete }: MenuRowProps) {
  const { name, description, active, scheduleEnabled, scheduleFrom, scheduleTo, scheduleDays } = menu;
  const image = resolveApiImageUrl(menu.image);
  const actions = [
    { label: tr("Dupliquer"), icon: Copy, onClick: onDuplicate },
    { label: tr("Modifier"), icon: Pencil, onClick: onOpen },
    { label: tr("Supprimer"), icon: Trash2, onClick: onDelete },
  ];

  return (
    <>
      <div className={cn("flex flex-wrap items-center gap-x-3 py-2 pe-2", menuColumns)}>
        <button
          type="button"
          onClick={onOpen}
          className="focus-halo flex min-h-12 min-w-0 flex-1 basis-full items-center gap-3 rounded-sm text-start"
        >
          {image ? (
            <img src={image} alt="" className="size-11 shrink-0 rounded-sm object-cover" />
          ) : (
            <span className="flex size-11 shrink-0 items-center justify-center rounded-sm bg-surface-2 text-muted">
              <UtensilsCrossed aria-hidden size={20} />
            </span>
          )}
          <span className="min-w-0">
            <span className={cn("block break-words font-semibold", !active && "text-muted line-through")}>{name}</span>
            {description && <span className="block truncate text-sm text-muted">{description}</span>}
          </span>
        </button>
        <span className="text-sm tabular-nums @max-2xl:ms-14">
          {scheduleEnabled ? (
            <>
              {[scheduleFrom, scheduleTo].filter(Boolean).join("-")}
              <span className="block text-xs text-muted">{formatMenuDays(scheduleDays ?? [])}</span>
            </>
          ) : (
            tr("Toujours actif")
          )}
        </span>
        <span className="min-w-0 truncate text-sm text-muted @max-2xl:hidden">
          {(menu.categoryLinks ?? []).flatMap(({ category }) => category.name || []).join(", ") || "—"}
        </span>
        <span className="text-sm tabular-nums">
          {productCount} <span className="@2xl:sr-only">{productCount > 1 ? tr("articles") : tr("article")}</span>
        </span>
        <span className="flex @max-2xl:ms-auto">
          {actions.map(({ label, icon: Icon, onClick }) => (
            <button
              key={label}
              type="button"
              title={label}
              aria-label={`${label} ${name}`}
              disabled={isBusy}
              onClick={onClick}
              className={ds.iconButton}
            >
              <Icon aria-hidden size={18} />
            </button>
          ))}
        </span>
      </div>
      {scheduleEnabled && scheduleFrom && scheduleTo && (
        <MenuScheduleTimeline name={name} from={scheduleFrom} to={scheduleTo} days={scheduleDays ?? []} />
      )}
    </>
  );
}
