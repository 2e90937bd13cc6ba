import { HEADING_HEIGHT, headedRows, TILE_GAP, type TileGridLayout } from "./tileGrid";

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

/** Where a row begins, its headings included: every tile's place is known without measuring. */
export function rowTop({ columns, tileHeight }: TileGridLayout, starts: readonly number[], row: number): number {
  const headings = headedRows(starts, columns).filter((headed) => headed < row).length;
  return row * (tileHeight + TILE_GAP) + headings * HEADING_HEIGHT;
}

export interface TileRange {
  /** Index of the first tile drawn; the start of a row. */
  from: number;
  to: number;
  /** Room that the rows above would take. */
  offset: number;
  height: number;
}

/** Which tiles lie in the drawn part, and with sub-categories a few more. */
export function tileRange(
  layout: TileGridLayout,
  count: number,
  starts: readonly number[],
  part: DrawnPart,
): TileRange {
  const height = layout.tileHeight + TILE_GAP;
  const rows = Math.ceil(count / layout.columns);
  const row = (position: number) => Math.min(rows, Math.max(0, position));
  const first = row(Math.floor((part.top - starts.length * HEADING_HEIGHT) / height));
  const last = row(Math.ceil(part.bottom / height));

  return {
    from: first * layout.columns,
    to: Math.min(count, last * layout.columns),
    offset: rowTop(layout, starts, first),
    height: Math.max(0, rowTop(layout, starts, rows) - TILE_GAP),
  };
}
