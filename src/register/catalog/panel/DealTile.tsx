import { Layers } from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";

interface DealTileProps {
  name: string;
  image: string | null;
  showImage?: boolean;
  price: string;
  /** At the end of the price's line. */
  mark?: ReactNode;
  /** Shown as far as the tile is high enough. */
  details?: ReactNode;
  label?: string;
  onSelect: () => void;
}

/** A set of products among the product tiles, at whatever size the grid gives it. */
export const DealTile = ({ name, image, showImage = true, price, mark, details, label, onSelect }: DealTileProps) => (
  <div className="h-(--tile-height,100%) w-full min-w-0 [container-type:size]">
    <button
      type="button"
      aria-label={label}
      onClick={onSelect}
      className="relative flex size-full flex-col overflow-hidden rounded-md border border-action-text/50 bg-surface px-2 py-1.5 text-start text-main shadow-raised can-hover:border-action-text active:border-action-text active:bg-action/15 focus-visible:-outline-offset-2"
    >
      <span className="z-1 w-fit shrink-0 rounded-xs bg-action px-1.5 text-[11px] leading-4 font-bold text-action-foreground">
        {tr("Formule")}
      </span>
      {showImage && (
        <span className="relative -mt-3 flex min-h-10 w-full flex-1 items-center justify-center text-light group-data-compact/tiles:hidden">
          {image ? (
            <img
              src={image}
              alt=""
              decoding="async"
              draggable={false}
              className="absolute inset-0 m-auto max-h-[88%] max-w-[90%] rounded-sm object-contain"
            />
          ) : (
            <Layers aria-hidden size={32} />
          )}
        </span>
      )}
      <span className="mt-0.5 line-clamp-2 w-full shrink-0 text-[length:var(--tile-title,13px)] leading-[1.15] font-bold uppercase break-words">
        {name}
      </span>
      {details && (
        <span className="hidden w-full flex-col text-xs text-muted [@container(min-height:130px)]:flex">{details}</span>
      )}
      <span className="mt-auto flex w-full shrink-0 items-center justify-between gap-1 text-[length:var(--tile-price,17px)] leading-tight font-bold tabular-nums">
        {price}
        {mark}
      </span>
    </button>
  </div>
);
