import type { CSSProperties, ReactNode } from "react";
import { useStore } from "zustand";
import type { Product } from "@/core/menu/menu";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { CatalogSection } from "../catalogHelpers";
import { PlainProductTile, tileSizes } from "./ProductTile";
import { HEADING_HEIGHT, headedRows, nameLines, TILE_GAP, type TileGridLayout } from "./tileGrid";
import { type DrawnPart, rowTop, type TileRange, tileRange } from "./tileWindow";

interface TileGridProps {
  items: readonly Product[];
  showImages: boolean;
  /** Tiles before the products. */
  extraTiles: ReactNode;
  extraTileCount: number;
  /** Titled products after them. */
  sections: readonly CatalogSection[];
  /** The place of the first tile of each of them. */
  starts: readonly number[];
  itemCount: number;
  layout: TileGridLayout | null;
  /** What of the scrolled content is drawn. */
  part: DrawnPart;
  onAdd: (product: Product) => void;
  onShowInfo?: (product: Product) => void;
}

/** Left and right of a tile's name, its border included. */
const TILE_PADDING = 18;

const UNMEASURED: CSSProperties = {
  gridTemplateColumns: "repeat(auto-fill, minmax(140px, 1fr))",
  gridAutoRows: "minmax(150px, auto)",
};

/**
 * A grid of tiles that draws only those in or near the view: a search may find two thousand. Sub-categories follow each
 * other within the rows, for one that began a row of its own would push others off the screen.
 */
export function TileGrid({
  items,
  showImages,
  extraTiles,
  extraTileCount,
  sections,
  starts,
  itemCount,
  layout,
  part,
  onAdd,
  onShowInfo,
}: TileGridProps) {
  const displayOptions = useStore(deviceSettingsStore, (state) => state.displayOptions);
  const compact = layout?.compact ?? false;
  const lineWidth = layout ? (layout.tileWidth - TILE_PADDING) / layout.titleSize : 0;
  const range = layout && tileRange(layout, itemCount, starts, part);
  // The extra tiles come as one piece: they are drawn all together or not at all.
  const showsExtra = !range || range.from < extraTileCount;
  const from = showsExtra ? 0 : range.from;
  /** Those in the drawn part, of products whose first one has this place in the grid. */
  const tiles = (products: readonly Product[], start: number) =>
    products
      .slice(Math.max(0, from - start), Math.max(0, (range?.to ?? itemCount) - start))
      .map((item) => (
        <PlainProductTile
          key={item.id}
          item={item}
          onAdd={onAdd}
          onShowInfo={onShowInfo}
          hasPhoto={!compact && showImages}
          options={displayOptions}
          lineWidth={lineWidth}
        />
      ));

  return (
    <div
      data-compact={compact || undefined}
      className="group/tiles relative grid content-start items-end justify-start"
      style={{
        ...tileSizes(compact, layout?.titleSize),
        gap: TILE_GAP,
        ...(layout && range ? placed(layout, starts, { ...range, from }) : UNMEASURED),
      }}
    >
      {showsExtra && extraTiles}
      {tiles(items, extraTileCount)}
      {sections.map((section, index) => {
        const start = starts[index] ?? 0;

        return (
          <section key={section.id} aria-label={section.title} className="contents">
            <h2
              className="absolute flex items-center gap-2 text-xs font-bold tracking-wider text-muted uppercase after:h-px after:min-w-2 after:flex-1 after:bg-border"
              style={layout ? headingPlace(layout, starts, start, section.items.length) : { position: "static" }}
            >
              <span className="truncate">{section.title}</span>
            </h2>
            {tiles(section.items, start)}
          </section>
        );
      })}
    </div>
  );
}

/** The drawn rows at their place; one with a heading is higher, and its tiles stand at its bottom. */
function placed(
  layout: TileGridLayout,
  starts: readonly number[],
  { from, to, height }: TileRange,
): CSSProperties & Record<`--${string}`, string | number> {
  const { columns, tileWidth, tileHeight } = layout;
  const headed = headedRows(starts, columns);
  const first = from / columns;
  const rows = Array.from({ length: Math.ceil(to / columns) - first }, (_, index) =>
    headed.includes(first + index) ? tileHeight + HEADING_HEIGHT : tileHeight,
  );

  return {
    "--tile-height": `${tileHeight}px`,
    "--name-lines": nameLines(layout),
    gridTemplateColumns: `repeat(${columns}, ${tileWidth}px)`,
    gridTemplateRows: rows.map((row) => `${row}px`).join(" "),
    gridAutoRows: tileHeight,
    height,
    paddingTop: rowTop(layout, starts, first),
  };
}

/** Over the first of its tiles, and as wide as those of them in that row. */
function headingPlace(layout: TileGridLayout, starts: readonly number[], start: number, count: number): CSSProperties {
  const { columns, tileWidth } = layout;
  const column = start % columns;

  return {
    top: rowTop(layout, starts, Math.floor(start / columns)),
    insetInlineStart: column * (tileWidth + TILE_GAP),
    width: Math.min(count, columns - column) * (tileWidth + TILE_GAP) - TILE_GAP,
    height: HEADING_HEIGHT,
  };
}
