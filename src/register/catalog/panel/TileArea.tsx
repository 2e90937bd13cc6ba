import { memo, type ReactNode, type UIEvent, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import { useStore } from "zustand";
import type { Product } from "@/core/menu/menu";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cn } from "@/ui/kit";
import type { CatalogSection } from "../catalogHelpers";
import { EdgeFade } from "./ScrollShadow";
import { TileGrid } from "./TileGrid";
import { computeTileGrid, TILE_GAP, type TileGridLayout } from "./tileGrid";
import { drawnPart, HEADING_HEIGHT, rowHeight } from "./tileWindow";
import type { AreaSize } from "./useAreaSize";
import { useScrollEdges } from "./useScrollEdges";

interface TileAreaProps extends AreaSize {
  /** What is looked at: with another one the area starts again at its top. */
  place: string;
  isSearch: boolean;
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
  extraTiles,
  extraTileCount,
  items,
  sections,
  onAdd,
  onShowInfo,
}: TileAreaProps) {
  const showImages = useStore(deviceSettingsStore, (state) => state.showProductImages);
  const [edgesRef, edges] = useScrollEdges("y");
  const sectionCount = sections.reduce((sum, section) => sum + section.items.length, 0);
  const mainCount = extraTileCount + items.length;
  const layout = useMemo(
    () => computeTileGrid({ itemCount: mainCount + sectionCount, width, height, showImages }),
    [mainCount, sectionCount, width, height, showImages],
  );
  const scrolls = !layout || layout.scrolls || sectionCount > 0;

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

  const shared = { layout, part, onAdd, onShowInfo };
  const tops = sectionTops(layout, mainCount, sections);

  return (
    <div className="relative min-h-0 min-w-0 flex-1 contain-strict">
      <div
        ref={setScroller}
        onScroll={onScroll}
        className={cn(
          "absolute inset-0",
          scrolls ? "scrollbar-none overflow-y-auto overscroll-contain" : "overflow-hidden",
        )}
      >
        {mainCount > 0 && (
          <TileGrid {...shared} items={items} extraTiles={extraTiles} extraTileCount={extraTileCount} top={0} />
        )}
        {sections.map((section, index) => (
          <section key={section.id} aria-label={section.title}>
            <h2
              className="flex items-end pb-2 text-xs font-bold tracking-wider text-muted uppercase"
              style={{ height: HEADING_HEIGHT }}
            >
              {section.title}
            </h2>
            <TileGrid {...shared} items={section.items} top={tops[index] ?? 0} />
          </section>
        ))}
      </div>
      <EdgeFade side="top" isShown={scrolls && edges.before} />
      <EdgeFade side="bottom" isShown={scrolls && edges.after} />
    </div>
  );
});

/** Where the tiles of each section start. */
function sectionTops(layout: TileGridLayout | null, mainCount: number, sections: readonly CatalogSection[]): number[] {
  if (!layout) return [];
  const heightOf = (count: number) =>
    count === 0 ? 0 : Math.ceil(count / layout.columns) * rowHeight(layout) - TILE_GAP;

  let bottom = heightOf(mainCount);

  return sections.map(({ items }) => {
    const top = bottom + HEADING_HEIGHT;
    bottom = top + heightOf(items.length);
    return top;
  });
}
