import type { CSSProperties, ReactNode } from "react";
import { useStore } from "zustand";
import type { Product } from "@/core/menu/menu";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { PlainProductTile, tileSizes } from "./ProductTile";
import { TILE_GAP, type TileGridLayout } from "./tileGrid";
import { type DrawnPart, tileRange } from "./tileWindow";

interface TileGridProps {
  items: readonly Product[];
  /** Tiles before the products. */
  extraTiles?: ReactNode;
  extraTileCount?: number;
  layout: TileGridLayout | null;
  /** Where the grid starts in the scrolled content, and what of that content is drawn. */
  top: number;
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

/** A grid of tiles that draws only those in or near the view: a search may find two thousand. */
export function TileGrid({
  items,
  extraTiles,
  extraTileCount = 0,
  layout,
  top,
  part,
  onAdd,
  onShowInfo,
}: TileGridProps) {
  const { showProductImages, displayOptions } = useStore(deviceSettingsStore);
  const compact = layout?.compact ?? false;
  const lineWidth = layout ? (layout.tileWidth - TILE_PADDING) / layout.titleSize : 0;
  const tile = (item: Product) => (
    <PlainProductTile
      key={item.id}
      item={item}
      onAdd={onAdd}
      onShowInfo={onShowInfo}
      hasPhoto={!compact && showProductImages}
      options={displayOptions}
      lineWidth={lineWidth}
    />
  );
  const sizes = tileSizes(compact, layout?.titleSize);

  if (!layout) {
    return (
      <div className="grid" style={{ ...UNMEASURED, ...sizes, gap: TILE_GAP }}>
        {extraTiles}
        {items.map(tile)}
      </div>
    );
  }

  const range = tileRange(layout, extraTileCount + items.length, top, part);
  // The extra tiles come as one piece: they are drawn all together or not at all.
  const showsExtra = range.from < extraTileCount;
  const from = showsExtra ? 0 : range.from;
  const style: CSSProperties = {
    ...sizes,
    gap: TILE_GAP,
    gridTemplateColumns: `repeat(${layout.columns}, ${layout.tileWidth}px)`,
    gridAutoRows: layout.tileHeight,
    height: range.height,
    paddingTop: showsExtra ? 0 : range.offset,
  };

  return (
    <div
      data-compact={layout.compact || undefined}
      className="group/tiles grid content-start justify-start"
      style={style}
    >
      {showsExtra && extraTiles}
      {items.slice(Math.max(0, from - extraTileCount), Math.max(0, range.to - extraTileCount)).map(tile)}
    </div>
  );
}
