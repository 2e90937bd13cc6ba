import { tr } from "@/i18n";
import { type CropGeometry, type Offset, pictureCorner, type Size } from "./cropGeometry";

const CROP_PREVIEW_TYPE = "image/png";

const CROP_EXPORT_FORMATS = [
  { type: "image/webp", quality: 0.9, extension: "webp" },
  { type: "image/jpeg", quality: 0.92, extension: "jpg" },
] as const;

export interface ImagePreview extends Size {
  /** Released with URL.revokeObjectURL when the preview is no longer shown. */
  url: string;
}

/** Why a file cannot be shown. It can still be sent as it is. */
export const previewFailure = () => tr("Apercu impossible pour ce format. Vous pouvez l'envoyer sans recadrer.");

function loadImage(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error(previewFailure()));
    image.src = url;
  });
}

function drawingOf(size: Size): { canvas: HTMLCanvasElement; context: CanvasRenderingContext2D } {
  const canvas = document.createElement("canvas");
  canvas.width = size.width;
  canvas.height = size.height;
  const context = canvas.getContext("2d");
  if (!context) throw new Error(tr("Canvas indisponible"));
  return { canvas, context };
}

const encode = (canvas: HTMLCanvasElement, type: string, quality?: number): Promise<Blob | null> =>
  new Promise((resolve) => canvas.toBlob(resolve, type, quality));

/** The picture drawn once, the way up that the camera meant it. */
async function drawUpright(source: CanvasImageSource, size: Size): Promise<Blob> {
  if (!size.width || !size.height) throw new Error(tr("Image invalide"));

  const { canvas, context } = drawingOf(size);
  context.drawImage(source, 0, 0);
  const picture = await encode(canvas, CROP_PREVIEW_TYPE);
  if (!picture) throw new Error(previewFailure());
  return picture;
}

async function withBitmap(file: File): Promise<ImageBitmap | undefined> {
  try {
    return await createImageBitmap(file, { imageOrientation: "from-image" });
  } catch {
    // An older browser, or a format that only its ordinary images know.
    return undefined;
  }
}

export async function decodeImagePreview(file: File): Promise<ImagePreview> {
  const bitmap = await withBitmap(file);

  if (bitmap) {
    const size = { width: bitmap.width, height: bitmap.height };

    try {
      return { ...size, url: URL.createObjectURL(await drawUpright(bitmap, size)) };
    } finally {
      bitmap.close();
    }
  }

  const address = URL.createObjectURL(file);

  try {
    const image = await loadImage(address);
    const size = { width: image.naturalWidth, height: image.naturalHeight };
    return { ...size, url: URL.createObjectURL(await drawUpright(image, size)) };
  } finally {
    URL.revokeObjectURL(address);
  }
}

export const croppedFileName = (name: string, extension: string): string =>
  `${name.replace(/\.[^.]*$/, "") || "image"}-recadre.${extension}`;

export interface CropRequest {
  preview: ImagePreview;
  fileName: string;
  viewport: number;
  geometry: CropGeometry;
  offset: Offset;
  outputSize: number;
}

/** Exactly what the frame shows, as a square file. */
export async function exportCroppedImage({
  preview,
  fileName,
  viewport,
  geometry,
  offset,
  outputSize,
}: CropRequest): Promise<File> {
  const image = await loadImage(preview.url);
  const { canvas, context } = drawingOf({ width: outputSize, height: outputSize });
  // A transparent logo would come out on black.
  context.fillStyle = "#fff";
  context.fillRect(0, 0, outputSize, outputSize);
  context.imageSmoothingEnabled = true;
  context.imageSmoothingQuality = "high";
  const scale = outputSize / viewport;
  const corner = pictureCorner(viewport, geometry, offset);
  context.drawImage(image, corner.x * scale, corner.y * scale, geometry.width * scale, geometry.height * scale);

  for (const { type, quality, extension } of CROP_EXPORT_FORMATS) {
    const picture = await encode(canvas, type, quality);
    // A browser without the format answers with a PNG instead of refusing.
    if (picture?.type === type) return new File([picture], croppedFileName(fileName, extension), { type });
  }

  throw new Error(tr("Export image impossible"));
}
