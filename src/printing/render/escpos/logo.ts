export interface DecodedLogo {
  width: number;
  height: number;
  /** RGBA, rows from the top. */
  data: Uint8Array | Uint8ClampedArray;
}

/** Printers take a raster image in bands: a whole logo at once overflows their memory. */
const LOGO_BAND_ROWS = 64;
const DARK_LOGO_LEVEL = 0.45;

export const maxLogoDots = (columns: number): number => (columns <= 32 ? 384 : 576);

/** The image as printer bytes, made smaller when it is wider than the paper. */
export function rasterizeLogo({ width, height, data }: DecodedLogo, maxDots: number): Uint8Array {
  const scale = width > maxDots ? maxDots / width : 1;
  const dots = Math.max(1, Math.round(width * scale));
  const rows = Math.max(1, Math.round(height * scale));
  const rowBytes = Math.ceil(dots / 8);
  const bands = Math.ceil(rows / LOGO_BAND_ROWS);
  const out = new Uint8Array(bands * 8 + rows * rowBytes);
  let at = 0;

  for (let y = 0; y < rows; y++) {
    if (y % LOGO_BAND_ROWS === 0) {
      const bandRows = Math.min(LOGO_BAND_ROWS, rows - y);
      out.set([0x1d, 0x76, 0x30, 0x30, rowBytes & 0xff, rowBytes >> 8, bandRows & 0xff, bandRows >> 8], at);
      at += 8;
    }

    const sourceRow = Math.min(height - 1, Math.floor(y / scale)) * width;

    for (let x = 0; x < dots; x++) {
      const pixel = (sourceRow + Math.min(width - 1, Math.floor(x / scale))) * 4;
      const light = 0.2126 * (data[pixel] ?? 0) + 0.7152 * (data[pixel + 1] ?? 0) + 0.0722 * (data[pixel + 2] ?? 0);
      const black = (data[pixel + 3] ?? 0) > 126 && light < 128;
      if (black) out[at + (x >> 3)] = (out[at + (x >> 3)] ?? 0) | (0x80 >> (x & 7));
    }

    at += rowBytes;
  }

  return out;
}

/** The grey level that best separates the dark parts of an image from the light ones. */
function otsuThreshold(histogram: readonly number[], pixels: number): number {
  const total = histogram.reduce((sum, count, level) => sum + level * count, 0);
  let background = 0;
  let backgroundSum = 0;
  let best = -1;
  let threshold = 0;

  for (const [level, count] of histogram.entries()) {
    background += count;
    if (background === 0) continue;

    const foreground = pixels - background;
    if (foreground === 0) break;

    backgroundSum += level * count;
    const difference = backgroundSum / background - (total - backgroundSum) / foreground;
    const variance = background * foreground * difference * difference;

    if (variance > best) {
      best = variance;
      threshold = level;
    }
  }

  return threshold;
}

/**
 * Makes a logo pure black and white, in place. A light drawing on a dark ground is turned around, so that the paper
 * stays white; returns whether it was.
 */
export function binarizeLogo(rgba: Uint8Array | Uint8ClampedArray): boolean {
  const pixels = Math.floor(rgba.length / 4);
  const greys = new Uint8Array(pixels);
  const histogram: number[] = Array(256).fill(0);
  let sum = 0;

  for (let index = 0; index < pixels; index++) {
    const at = index * 4;
    const alpha = (rgba[at + 3] ?? 0) / 255;
    const luminance =
      (alpha * (0.299 * (rgba[at] ?? 0) + 0.587 * (rgba[at + 1] ?? 0) + 0.114 * (rgba[at + 2] ?? 0))) / 255 + 1 - alpha;
    const grey = Math.round(luminance * 255);
    sum += luminance;
    greys[index] = grey;
    histogram[grey] = (histogram[grey] ?? 0) + 1;
  }

  const isDark = pixels > 0 && sum / pixels < DARK_LOGO_LEVEL;
  const threshold = otsuThreshold(histogram, pixels);

  for (const [index, grey] of greys.entries()) {
    const value = grey <= threshold === isDark ? 255 : 0;
    rgba.fill(value, index * 4, index * 4 + 3);
    rgba[index * 4 + 3] = 255;
  }

  return isDark;
}
