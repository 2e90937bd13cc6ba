import { binarizeLogo } from "@/printing/render/escpos/logo";

/** In pixels: what fits on a receipt and still prints fast. */
const MAX_WIDTH = 360;
const MAX_HEIGHT = 240;

/** The size of the printed logo: small pictures stay as they are. */
export function logoSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(MAX_WIDTH / width, MAX_HEIGHT / height, 1);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

/** The picture as a printer takes it: small, black on white, a PNG. */
export async function prepareLogoFile(file: File): Promise<string> {
  const image = await createImageBitmap(file).catch(() => {
    throw new Error("Image illisible");
  });
  const { width, height } = logoSize(image.width, image.height);
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext("2d");
  if (!context) throw new Error("Canvas indisponible");

  context.fillStyle = "#fff";
  context.fillRect(0, 0, width, height);
  context.imageSmoothingQuality = "high";
  context.drawImage(image, 0, 0, width, height);
  const pixels = context.getImageData(0, 0, width, height);
  binarizeLogo(pixels.data);
  context.putImageData(pixels, 0, 0);
  return canvas.toDataURL("image/png");
}
