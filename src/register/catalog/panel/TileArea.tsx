import { memo, type ReactNode, type UIEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { Product } from "@/core/menu/menu";
import { cn } from "@/ui/kit";
import type { CatalogSection } from "../catalogHelpers";
import { EdgeFade } from "./ScrollShadow";
import { TileGrid } from "./TileGrid";
import { computeTileGrid } from "./tileGrid";
import { drawnPart } from "./tileWindow";
import type { AreaSize } from "./useAreaSize";
import { useScrollEdges } from "./useScrollEdges";

interface TileAreaProps extends AreaSize {
  /** What is looked at: with another one the area starts again at its top. */
  place: string;
  isSearch: boolean;
  /** Tiles leave room for a picture. */
  showImages: boolean;
  extraTiles: ReactNode;
  extraTileCount: number;
  items: readonly Product[];
  sections: readonly CatalogSection[];
  onAdd: (product: Product) => void;
  onShowInfo?: (product: Product) => void;
}

/** All the tiles of the open category or of a search, at a size that avoids scrolling when there is one. */
export const TileArea = memo(function TileArea({
  width,
  height,
  place,
  isSearch,
  showImages,
  extraTiles,
  extraTileCount,
  items,
  sections,
  onAdd,
  onShowInfo,
}: TileAreaProps) {
  const [edgesRef, edges] = useScrollEdges("y");
  const { starts, itemCount } = useMemo(() => {
    let next = extraTileCount + items.length;

    return {
      starts: sections.map((section) => {
        next += section.items.length;
        return next - section.items.length;
      }),
      itemCount: next,
    };
  }, [extraTileCount, items, sections]);
  const layout = useMemo(
    () => computeTileGrid({ itemCount, starts, width, height, showImages }),
    [itemCount, starts, width, height, showImages],
  );
  const scrolls = !layout || layout.scrolls;

  const scroller = useRef<HTMLDivElement | null>(null);
  const [scrolled, setScrolled] = useState({ place, scrollTop: 0 });
  // A new place is drawn from its top at once; the scroller itself follows before the paint.
  if (scrolled.place !== place) setScrolled({ place, scrollTop: 0 });
  const part = drawnPart(scrolled.scrollTop, height, isSearch);
  const position = useRef(0);
  useLayoutEffect(() => {
    // Asking for the top of what is there already would make the browser lay everything out an extra time.
    if (position.current > 0) scroller.current?.scrollTo({ top: 0 });
    position.current = 0;
  }, [place]);

  const onScroll = ({ currentTarget }: UIEvent<HTMLDivElement>) => {
    const { scrollTop } = currentTarget;
    position.current = scrollTop;
    if (drawnPart(scrollTop, height, isSearch).bottom !== part.bottom) setScrolled({ place, scrollTop });
  };

  const setScroller = useCallback(
    (element: HTMLDivElement | null) => {
      scroller.current = element;
      return edgesRef(element);
    },
    [edgesRef],
  );

  return (
    <div className="relative min-h-0 min-w-0 flex-1 contain-strict">
      <div
        ref={setScroller}
        data-skip-goal
        onScroll={onScroll}
        className={cn(
          "absolute inset-0",
          scrolls ? "scrollbar-none overflow-y-auto overscroll-contain" : "overflow-hidden",
        )}
      >
        <TileGrid
          {...{
            layout,
            part,
            showImages,
            extraTiles,
            extraTileCount,
            items,
            sections,
            starts,
            itemCount,
            onAdd,
            onShowInfo,
          }}
        />
      </div>
      <EdgeFade side="top" isShown={scrolls && edges.before} />
      <EdgeFade side="bottom" isShown={scrolls && edges.after} />
    </div>
  );
});
