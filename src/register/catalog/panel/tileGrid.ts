/** How the tiles of a screen are laid out: at a size that shows them all without scrolling, whenever there is one. */
export interface TileGridLayout {
  columns: number;
  rows: number;
  tileWidth: number;
  tileHeight: number;
  /** Text tiles, without pictures. */
  compact: boolean;
  titleSize: number;
  scrolls: boolean;
}

export type TileKind = "photo" | "text";

export const TILE_GAP = 8;
/** Above a row in which a sub-category begins. */
export const HEADING_HEIGHT = 20;

/** The rows in which one begins, told by the places of their first tiles. */
export const headedRows = (starts: readonly number[], columns: number): number[] => [
  ...new Set(starts.map((start) => Math.floor(start / columns))),
];

interface TileLimits {
  /** Width / height. */
  ratio: number;
  minWidth: number;
  minHeight: number;
  maxWidth: number;
}

const TWO_LINES: Record<TileKind, TileLimits> = {
  photo: { ratio: 0.75, minWidth: 112, minHeight: 150, maxWidth: 200 },
  text: { ratio: 1.45, minWidth: 104, minHeight: 72, maxWidth: 220 },
};
const ONE_LINE: Record<TileKind, TileLimits> = {
  photo: { ratio: 0.8, minWidth: 112, minHeight: 140, maxWidth: 200 },
  text: { ratio: 1.6, minWidth: 96, minHeight: 60, maxWidth: 220 },
};
const limitsOf = (kind: TileKind, titleLines: number): TileLimits => (titleLines === 2 ? TWO_LINES : ONE_LINE)[kind];

/** The fewest columns at which every tile has room; the last attempt when none has. */
function fit(
  count: number,
  width: number,
  height: number,
  gap: number,
  { ratio, minWidth, minHeight, maxWidth }: TileLimits,
  starts: readonly number[] = [],
) {
  const fewest = Math.max(1, Math.ceil((width + gap) / (maxWidth + gap)));
  const most = Math.max(fewest, count) + 12;

  for (let columns = fewest; ; columns += 1) {
    const rows = Math.max(1, Math.ceil(count / columns));
    const tileWidth = (width - (columns - 1) * gap) / columns;
    const headings = headedRows(starts, columns).length * HEADING_HEIGHT;
    const tileHeight = Math.min((height - headings - (rows - 1) * gap) / rows, tileWidth / ratio);
    const fits = tileWidth >= minWidth && tileHeight >= minHeight;
    if (fits || columns === most) return { columns, rows, tileWidth, tileHeight, fits };
  }
}

/** How many lines a name has at most: all that a text tile has room for above its price. */
export const nameLines = ({
  compact,
  tileHeight,
  titleSize,
}: Pick<TileGridLayout, "compact" | "tileHeight" | "titleSize">): number =>
  compact ? Math.max(2, Math.floor((tileHeight - 14 - 1.2 * (titleSize + 2)) / (1.2 * titleSize))) : 2;

export const tileTitleSize = (tileWidth: number): number => Math.max(11, Math.min(16, Math.round(tileWidth * 0.085)));

export interface TileGridInput {
  itemCount: number;
  /** The first tile of each sub-category. */
  starts?: readonly number[];
  width: number;
  height: number;
  gap?: number;
  showImages?: boolean;
  titleLines?: number;
}

/** Photo tiles if they fit, else text tiles; when not even those do, the smallest text tiles, and the grid scrolls. */
export function computeTileGrid({
  itemCount,
  starts,
  width,
  height,
  gap = TILE_GAP,
  showImages = true,
  titleLines = 2,
}: TileGridInput): TileGridLayout | null {
  if (itemCount <= 0 || width <= 0 || height <= 0) return null;

  for (const kind of showImages ? (["photo", "text"] as const) : (["text"] as const)) {
    const { columns, rows, tileWidth, tileHeight, fits } = fit(
      itemCount,
      width,
      height,
      gap,
      limitsOf(kind, titleLines),
      starts,
    );

    if (!fits) continue;
    const whole = Math.floor(tileWidth);

    return {
      columns,
      rows,
      tileWidth: whole,
      tileHeight: Math.floor(tileHeight),
      compact: kind === "text",
      titleSize: tileTitleSize(whole),
      scrolls: false,
    };
  }

  const { minWidth, minHeight } = limitsOf("text", titleLines);
  const columns = Math.max(1, Math.floor((width + gap) / (minWidth + gap)));

  return {
    columns,
    rows: Math.ceil(itemCount / columns),
    tileWidth: minWidth,
    tileHeight: minHeight,
    compact: true,
    titleSize: tileTitleSize(minWidth),
    scrolls: true,
  };
}

const MOST_TILES = 300;

/** How many tiles of that kind an area shows at once. */
export function maxFittingTiles(
  width: number,
  height: number,
  kind: TileKind,
  gap = TILE_GAP,
  titleLines = 2,
): { count: number; columns: number; rows: number } {
  const limits = limitsOf(kind, titleLines);
  let count = 1;
  while (count < MOST_TILES && fit(count + 1, width, height, gap, limits).fits) count += 1;
  const { columns, rows } = fit(count, width, height, gap, limits);
  return { count, columns, rows };
}
