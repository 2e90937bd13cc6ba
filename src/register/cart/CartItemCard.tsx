import { Layers, type LucideIcon, PencilLine, UserRound } from "lucide-react";
import { type KeyboardEvent, type ReactNode, type Ref, type SyntheticEvent, useState } from "react";
import { useStore } from "zustand";
import { formatMoney, tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cn } from "@/ui/kit";
import { LINE_ICONS } from "./lines/lineIcons";

export interface CartItemCardProps {
  ref?: Ref<HTMLElement>;
  name: string;
  image?: string | null;
  isCombo?: boolean;
  /** A free item typed at the till. */
  isCustom?: boolean;
  addedByCustomer?: boolean;
  /** That there is none left, or not enough. */
  shortage?: string | undefined;
  /** The letter in place of a missing picture. Without it there is no room for one. */
  fallbackInitial?: string;
  optionsLabel?: string | null;
  onShowInfo?: (() => void) | undefined;
  /** Takes the place of the options line. */
  editBadge?: ReactNode;
  lineTotal: number;
  /** What it cost before its discount. */
  regularTotal?: number | undefined;
  quantityControls?: ReactNode;
  extraActions?: ReactNode;
  className?: string;
  /** Makes the whole card a button. */
  onClick?: (() => void) | undefined;
}

/** A name up to this length needs no more than two lines. One that is cut off costs every frame a clip. */
const SHORT_NAME = 28;

const stop = (event: SyntheticEvent) => event.stopPropagation();

/** One line of a cart. */
export function CartItemCard({
  name,
  image,
  isCombo,
  isCustom,
  addedByCustomer,
  shortage,
  fallbackInitial,
  optionsLabel,
  onShowInfo,
  editBadge,
  lineTotal,
  regularTotal,
  quantityControls,
  extraActions,
  className,
  onClick,
  ref,
}: CartItemCardProps) {
  const { cartImages, cartOptions } = useStore(deviceSettingsStore, (state) => state.displayOptions);
  // What a combo is made of is read back to the customer: all of it, whatever else is shown.
  const showsOptions = cartOptions || isCombo;
  const customMark = isCustom ? PencilLine : null;
  const Mark = isCombo ? Layers : customMark;
  const hasThumbnail = cartImages && fallbackInitial !== undefined;
  // A table's bill has room for whole names.
  const isLong = fallbackInitial !== undefined && name.length > SHORT_NAME;
  const details =
    editBadge ||
    (optionsLabel && showsOptions && <p className={isCombo ? "break-words" : "truncate"}>{optionsLabel}</p>);
  // Where there is room for it: the line stays as high as it was.
  const missing = shortage && (
    <b
      className={cn(
        "shrink-0 rounded-xs bg-error/10 px-1 text-xs leading-4 font-semibold text-error",
        details && "float-start me-1.5",
      )}
    >
      {shortage}
    </b>
  );
  const asButton = onClick && {
    // Not a button by its role: the buttons inside it would not be read out.
    role: "group",
    tabIndex: 0,
    onClick,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key === "Enter" && event.target === event.currentTarget) onClick();
    },
  };

  const head = (
    <>
      {/* With a line of details a short name is no higher than alone: the lines below stay where they are. */}
      <div className={cn("flex items-center gap-1.5 leading-4.5", !details && "min-h-9")}>
        <p className={cn("min-w-0 flex-1 font-semibold break-words", (shortage || isLong) && "line-clamp-2")}>
          {Mark && <Mark aria-hidden size={14} className="me-1 inline-block -translate-y-px rtl:mx-1 text-muted" />}
          {name}
          {addedByCustomer && (
            <span className="ms-1.5 inline-flex items-center gap-0.5 rounded-xs rtl:mx-1.5 bg-info/10 px-1 align-middle text-xs font-semibold text-info">
              <UserRound aria-hidden size={12} />
              {tr("Client")}
            </span>
          )}
        </p>
        {!details && missing}
        {onShowInfo && !Mark && (
          <button
            type="button"
            title={tr("Voir la fiche produit")}
            aria-label={tr("Voir la fiche produit")}
            onClick={(event) => {
              event.stopPropagation();
              onShowInfo();
            }}
            data-line-icon={LINE_ICONS.info}
            className={cn(
              "touch-room flex size-11 shrink-0 items-center justify-center text-muted [--room:13px] can-hover:bg-surface-2 active:bg-surface-2",
              // Above a line of details it would reach over the buttons of the line before.
              details && "-mt-1 h-[35px] border-t-4",
            )}
          />
        )}
        <span className="shrink-0 font-bold tabular-nums">
          {regularTotal !== undefined && (
            <s className="me-1.5 text-sm leading-none font-normal text-muted">
              {formatMoney(regularTotal, { compact: true })}
            </s>
          )}
          {formatMoney(lineTotal, { compact: true })}
        </span>
      </div>
      {details && (
        <div className="text-sm leading-4 text-muted">
          {missing}
          {details}
        </div>
      )}
    </>
  );

  return (
    <article
      ref={ref}
      aria-label={name}
      {...asButton}
      className={cn(
        "flex flex-col gap-0.5 border-b border-border bg-surface px-3 py-1 text-main",
        onClick && "focus-halo can-hover:bg-surface-2 active:bg-surface-2",
        className,
      )}
    >
      {hasThumbnail ? (
        <div className="flex gap-2">
          <CartThumbnail image={image} initial={fallbackInitial} Mark={Mark} />
          <div className="min-w-0 flex-1">{head}</div>
        </div>
      ) : (
        head
      )}
      {/* What the buttons do, or a finger that misses one, must not open the line as well. */}
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions */}
      <div className="flex flex-wrap items-center justify-between gap-1" onClick={stop}>
        {quantityControls}
        {extraActions}
      </div>
    </article>
  );
}

interface CartThumbnailProps {
  image: string | null | undefined;
  initial: string;
  Mark: LucideIcon | null;
}

function CartThumbnail({ image, initial, Mark }: CartThumbnailProps) {
  const [failed, setFailed] = useState<string | null>(null);
  const sign = Mark ? <Mark size={18} /> : initial;

  return (
    <span
      aria-hidden
      className="flex size-9 shrink-0 items-center justify-center rounded-sm bg-surface-2 font-display font-bold text-muted"
    >
      {image && failed !== image ? (
        <img
          src={image}
          alt=""
          decoding="async"
          draggable={false}
          onError={() => setFailed(image)}
          className="size-full rounded-sm object-contain"
        />
      ) : (
        sign
      )}
    </span>
  );
}
