import type { Rect } from "@/floor/geometry";

const MAX_SIDE = 1600;
const QUALITIES = [0.85, 0.7, 0.55, 0.4];
/** The device keeps the pictures of all rooms in one small storage. */
const MAX_LENGTH = 850_000;

export function loadImage(source: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error("Image illisible"));
    image.src = source;
  });
}

/** The picture, or a part of it, as small as a plan's background may be. */
export function compressBackgroundImage(image: HTMLImageElement, crop?: Rect): string {
  const part = crop ?? { x: 0, y: 0, width: image.naturalWidth, height: image.naturalHeight };
  const scale = Math.min(1, MAX_SIDE / Math.max(part.width, part.height));
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(part.width * scale));
  canvas.height = Math.max(1, Math.round(part.height * scale));
  const context = canvas.getContext("2d");
  if (!context || part.width <= 0 || part.height <= 0) throw new Error("Image illisible");

  // A JPEG knows no transparency: it would become black.
  context.fillStyle = "#ffffff";
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, part.x, part.y, part.width, part.height, 0, 0, canvas.width, canvas.height);

  for (const quality of QUALITIES) {
    const url = canvas.toDataURL("image/jpeg", quality);
    if (url.length <= MAX_LENGTH) return url;
  }

  throw new Error("Image trop lourde");
}
