import { TILE_GAP, type TileGridLayout } from "./tileGrid";

/** The heading of a block and the room above it: fixed, so that every tile's place is known without measuring. */
export const HEADING_HEIGHT = 44;

/** The part of a scrolled area that is drawn, in pixels from the top of its content. */
export interface DrawnPart {
  top: number;
  bottom: number;
}

/**
 * What to draw at a scroll position: the view and some more on both sides, by steps, so that scrolling draws a few
 * times per screen and not at every frame. At its top a search draws only what is seen: it answers every key.
 */
export function drawnPart(scrollTop: number, viewHeight: number, isSearch = false): DrawnPart {
  if (scrollTop <= 0 && isSearch) return { top: 0, bottom: viewHeight };
  const step = Math.max(1, viewHeight / 4);
  const start = Math.floor(scrollTop / step) * step;
  return { top: start - step, bottom: start + viewHeight + 2 * step };
}

export const rowHeight = (layout: TileGridLayout): number => layout.tileHeight + TILE_GAP;

export interface TileRange {
  /** Index of the first tile drawn; the start of a row. */
  from: number;
  to: number;
  /** Room that the rows above would take. */
  offset: number;
  height: number;
}

/** Which tiles of a block that starts at `blockTop` lie in the drawn part. */
export function tileRange(layout: TileGridLayout, count: number, blockTop: number, part: DrawnPart): TileRange {
  const height = rowHeight(layout);
  const rows = Math.ceil(count / layout.columns);
  const row = (position: number) => Math.min(rows, Math.max(0, position));
  const first = row(Math.floor((part.top - blockTop) / height));
  const last = row(Math.ceil((part.bottom - blockTop) / height));

  return {
    from: first * layout.columns,
    to: Math.min(count, last * layout.columns),
    offset: first * height,
    height: Math.max(0, rows * height - TILE_GAP),
  };
}
