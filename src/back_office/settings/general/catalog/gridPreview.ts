import { computeTileGrid, maxFittingTiles, TILE_GAP, type TileGridLayout } from "@/register/catalog/panel/tileGrid";

/** The fixed parts of the register's screen, in pixels. */
export const GRID_PREVIEW_LAYOUT = {
  header: 64,
  margin: 16,
  search: 44,
  chip: 34,
  chipGap: 6,
  blockGap: 12,
  bottomNav: 96,
} as const;

export interface PreviewTablet {
  key: string;
  label: string;
  width: number;
  height: number;
}

const AIR: PreviewTablet = { key: "air", label: "iPad Air", width: 1180, height: 820 };

export const PREVIEW_TABLETS: readonly PreviewTablet[] = [
  { key: "ipad", label: 'iPad 10,2"', width: 1080, height: 810 },
  { key: "mini", label: "iPad mini", width: 1133, height: 744 },
  AIR,
  { key: "android", label: 'Android 10"', width: 1280, height: 800 },
  { key: "pro", label: 'iPad Pro 12,9"', width: 1366, height: 1024 },
  { key: "portrait", label: "iPad portrait", width: 810, height: 1080 },
];

export const findPreviewTablet = (key: string): PreviewTablet =>
  PREVIEW_TABLETS.find((tablet) => tablet.key === key) ?? AIR;

export const PREVIEW_PRODUCT_COUNTS: readonly number[] = [3, 6, 12, 18, 30, 45];
export const PREVIEW_CATEGORY_COUNTS: readonly number[] = [6, 9, 12, 16, 20];

/** Only their widths count. */
const PREVIEW_CATEGORY_NAMES: readonly string[] = [
  "DUBAÏ LOVER 🇦🇪",
  "DESSERTS",
  "SALADES",
  "CRÊPES SALÉES",
  "SMOOTHIES",
  "MAHLABA DRINKS",
  "MILKSHAKES",
  "BOISSONS",
  "SALÉES",
  "FORMULES",
  "PLATS DU JOUR",
  "GLACES",
  "BOISSONS CHAUDES",
  "SNACKING",
  "MENU ENFANT",
  "SAUCES",
  "THÉS",
  "CAFÉS",
  "BIÈRES",
  "JUS PRESSÉS",
];

const SPACE = 32;

function unitWidth(unit: number): number {
  // Half of a character outside the basic plane, such as a flag, is as wide as a letter.
  if (unit > 55_296) return 8;
  return unit === SPACE ? 3.5 : 7.6;
}

export function estimateChipWidth(text: string): number {
  const letters = Array.from({ length: text.length }, (_, index) => unitWidth(text.charCodeAt(index)));
  return Math.ceil(16 + letters.reduce((sum, width) => sum + width, 0) + 10 + 2);
}

export function countChipRows(texts: readonly string[], width: number): number {
  const gap = GRID_PREVIEW_LAYOUT.chipGap;
  let rows = 1;
  let used = 0;

  for (const chip of texts.map(estimateChipWidth)) {
    if (used > 0 && used + gap + chip > width) {
      rows += 1;
      used = chip;
    } else used += (used > 0 ? gap : 0) + chip;
  }

  return rows;
}

export const previewCartWidth = (width: number): number => Math.round(Math.max(300, Math.min(360, width * 0.25)));

interface Capacity {
  count: number;
  columns: number;
  rows: number;
}

export interface GridPreview {
  device: Pick<PreviewTablet, "width" | "height">;
  cart: number;
  chipsHeight: number;
  /** Where the products stand. */
  zone: { top: number; width: number; height: number };
  categoryRows: number;
  layout: TileGridLayout;
  capacityPhoto: Capacity;
  capacityText: Capacity;
  chipsPerLine: number;
}

interface GridPreviewInput {
  device: Pick<PreviewTablet, "width" | "height">;
  productCount: number;
  categoryCount: number;
  showImages?: boolean;
}

/** The product grid that the register would lay out on the tablet. */
export function computeGridPreview({
  device,
  productCount,
  categoryCount,
  showImages = true,
}: GridPreviewInput): GridPreview {
  const { header, margin, search, chip, chipGap, blockGap, bottomNav } = GRID_PREVIEW_LAYOUT;
  const cart = previewCartWidth(device.width);
  const width = device.width - cart - 2 * margin;
  const categoryRows = Math.min(2, countChipRows(PREVIEW_CATEGORY_NAMES.slice(0, categoryCount), width));
  const chipsHeight = categoryRows * chip + (categoryRows - 1) * chipGap;
  const top = header + margin + search + blockGap + chipsHeight + blockGap;
  const height = device.height - top - bottomNav;
  const layout = computeTileGrid({ itemCount: productCount, width, height, gap: TILE_GAP, showImages });
  if (!layout) throw new Error("A preview has products and a screen");

  return {
    device,
    cart,
    chipsHeight,
    zone: { top, width, height },
    categoryRows,
    layout,
    capacityPhoto: maxFittingTiles(width, height, "photo"),
    capacityText: maxFittingTiles(width, height, "text"),
    chipsPerLine: Math.floor((width + chipGap) / (102 + chipGap)),
  };
}
