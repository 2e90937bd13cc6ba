import { unzlibSync } from "fflate";
import type { DecodedLogo } from "./logo";

const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];
/** Samples of one pixel, by the file's colour type. */
const CHANNELS: Readonly<Record<number, number>> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 };
const MAX_PIXELS = 16_000_000;

function dataUrlBytes(dataUrl: string): Uint8Array {
  return Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(",") + 1)), (character) => character.charCodeAt(0));
}

/** Not by the browser: an iPad before iPadOS 16.4 cannot, and its receipts had no logo. */
const inflate = async (parts: Uint8Array<ArrayBuffer>[]): Promise<Uint8Array> =>
  unzlibSync(new Uint8Array(await new Blob(parts).arrayBuffer()));

/** Undoes the prediction that each row was stored with. */
function unfilter(raw: Uint8Array, height: number, rowBytes: number, pixelBytes: number): Uint8Array {
  const out = new Uint8Array(height * rowBytes);

  for (let y = 0; y < height; y++) {
    const filter = raw[y * (rowBytes + 1)] ?? 0;

    for (let x = 0; x < rowBytes; x++) {
      const at = y * rowBytes + x;
      const left = x >= pixelBytes ? (out[at - pixelBytes] ?? 0) : 0;
      const up = y > 0 ? (out[at - rowBytes] ?? 0) : 0;
      const corner = y > 0 && x >= pixelBytes ? (out[at - rowBytes - pixelBytes] ?? 0) : 0;
      out[at] = (raw[at + y + 1] ?? 0) + prediction(filter, left, up, corner);
    }
  }

  return out;
}

function prediction(filter: number, left: number, up: number, corner: number): number {
  if (filter === 1) return left;
  if (filter === 2) return up;
  if (filter === 3) return (left + up) >> 1;
  if (filter !== 4) return 0;

  const [toLeft, toUp, toCorner] = [Math.abs(up - corner), Math.abs(left - corner), Math.abs(left + up - 2 * corner)];
  if (toLeft <= toUp && toLeft <= toCorner) return left;
  return toUp <= toCorner ? up : corner;
}

interface Png {
  width: number;
  height: number;
  depth: number;
  colour: number;
  palette: Uint8Array;
  transparency: Uint8Array;
}

function toRgba(
  { width, height, depth, colour, palette, transparency }: Png,
  samples: Uint8Array,
  rowBytes: number,
): Uint8Array {
  const data = new Uint8Array(width * height * 4);
  const channels = CHANNELS[colour] ?? 1;
  const top = 2 ** depth - 1;

  const sample = (x: number, y: number, channel: number) => {
    if (depth >= 8) return samples[y * rowBytes + (x * channels + channel) * (depth / 8)] ?? 0;
    const bit = x * depth;
    return ((samples[y * rowBytes + (bit >> 3)] ?? 0) >> (8 - depth - (bit & 7))) & top;
  };

  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const at = (y * width + x) * 4;
      const first = sample(x, y, 0);
      if (colour === 3)
        data.set(
          [
            palette[first * 3] ?? 0,
            palette[first * 3 + 1] ?? 0,
            palette[first * 3 + 2] ?? 0,
            transparency[first] ?? 255,
          ],
          at,
        );
      else if (channels < 3) data.fill(depth < 8 ? (first * 255) / top : first, at, at + 3);
      else data.set([first, sample(x, y, 1), sample(x, y, 2)], at);
      if (colour !== 3) data[at + 3] = channels % 2 === 0 ? sample(x, y, channels - 1) : 255;
    }
  }

  return data;
}

/**
 * The pixels of a PNG data URL; undefined when it cannot be read. Written out here because a receipt is rendered in
 * the browser and in the desktop shell alike, and only one of them has a canvas. Interlaced files are not read.
 */
export async function decodeLogoImage(dataUrl: string): Promise<DecodedLogo | undefined> {
  try {
    const bytes = dataUrlBytes(dataUrl);
    if (SIGNATURE.some((byte, index) => bytes[index] !== byte)) return undefined;

    const view = new DataView(bytes.buffer);
    const chunks = new Map<string, Uint8Array<ArrayBuffer>[]>();

    for (let at = 8; at + 8 <= bytes.length;) {
      const length = view.getUint32(at);
      const name = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
      chunks.set(name, [...(chunks.get(name) ?? []), bytes.slice(at + 8, at + 8 + length)]);
      at += length + 12;
    }

    const header = chunks.get("IHDR")?.[0];
    if (!header) return undefined;

    const size = new DataView(header.buffer);
    const none = new Uint8Array();
    const [depth = 0, colour = 0, , , interlaced = 0] = header.subarray(8);
    const png: Png = {
      width: size.getUint32(0),
      height: size.getUint32(4),
      depth,
      colour,
      palette: chunks.get("PLTE")?.[0] ?? none,
      transparency: chunks.get("tRNS")?.[0] ?? none,
    };
    const channels = CHANNELS[colour];
    if (!channels || interlaced || png.width * png.height > MAX_PIXELS) return undefined;

    const bits = channels * depth;
    const rowBytes = Math.ceil((png.width * bits) / 8);
    const raw = await inflate(chunks.get("IDAT") ?? []);

    return {
      width: png.width,
      height: png.height,
      data: toRgba(png, unfilter(raw, png.height, rowBytes, Math.max(1, bits / 8)), rowBytes),
    };
  } catch {
    return undefined;
  }
}
