import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { asRecord, asText } from "@/core/lib/json";
import { tr } from "@/i18n";

const IMAGE_TYPES = ["image/jpeg", "image/png", "image/webp", "image/gif", "image/avif", "image/heic", "image/heif"];
/** What file pickers offer. */
export const ACCEPTED_IMAGE_TYPES = IMAGE_TYPES.join(",");
/** Only for files of which the device does not know the type. */
const IMAGE_ENDINGS = /\.(jpe?g|png|webp|gif|avif|hei[cf])$/i;
export const MAX_IMAGE_BYTES = 20 * 1024 * 1024;
const JPEG_QUALITY = 0.92;
/** A large photo over the weak network of a kitchen takes longer than any other call. */
const UPLOAD_TIMEOUT_MS = 60_000;
const NO_ANSWER = /network|timeout|offline|failed|err_network|econnaborted/i;

/** The client that the upload goes through: the shared one, or the one a package was given. */
export interface UploadClient {
  post: (path: string, data?: unknown, config?: object) => Promise<{ data: unknown }>;
}

const tooLarge = () => tr("Fichier trop lourd (max 20 MB).");

/** The first thing that is wrong with a picked file, in words for the person; nothing when it may be used. */
export function validateImageFile(file: File): string | undefined {
  const isImage = file.type ? IMAGE_TYPES.includes(file.type) : IMAGE_ENDINGS.test(file.name);
  if (!isImage) return tr("Format non supporte. Utilisez JPEG, PNG, WebP, GIF, AVIF ou HEIC.");
  return file.size > MAX_IMAGE_BYTES ? tooLarge() : undefined;
}

export const isHeicFile = (file: File): boolean =>
  file.type === "image/heic" || file.type === "image/heif" || /\.hei[cf]$/i.test(file.name);

export const heicPreviewName = (name: string): string => `${name.replace(/\.[^.]*$/, "") || "image"}-preview.jpg`;

/** Browsers cannot show the photos of some phones: those become JPEG, every other file stays as it is. */
export async function convertHeicToJpeg(file: File): Promise<File> {
  if (!isHeicFile(file)) return file;

  try {
    // Three megabytes that most tills never need.
    const { heicTo } = await import("heic-to/csp");
    const converted: Blob | Blob[] = await heicTo({ blob: file, type: "image/jpeg", quality: JPEG_QUALITY });
    const image = Array.isArray(converted) ? converted[0] : converted;
    if (!image) throw new Error("The photo holds no image");
    return new File([image], heicPreviewName(file.name), { type: "image/jpeg", lastModified: file.lastModified });
  } catch (cause) {
    throw new Error(tr("Cette photo HEIC/HEIF n'a pas pu etre convertie pour le recadrage. Reessayez en JPEG/PNG."), {
      cause,
    });
  }
}

export function readFileAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error("The file could not be read"));
    reader.readAsDataURL(file);
  });
}

/** The queue of edits finds a photo by its data URL's type, which a device may not know. */
function withImageType(file: File): File {
  if (file.type) return file;
  const ending = file.name.split(".").at(-1)?.toLowerCase();
  return new File([file], file.name, { type: `image/${ending === "jpg" ? "jpeg" : ending}` });
}

function isOutOfReach(error: unknown): boolean {
  const { response, code, message } = asRecord(error);
  return !response && NO_ANSWER.test(`${String(code ?? "")} ${String(message ?? "")}`);
}

/**
 * Stores the photo on the server and gives its address. Without the server the photo itself comes back as a data
 * URL, so that the edit can go on: it is uploaded before the record that uses it is sent.
 */
export async function uploadImage(file: File, client: UploadClient = getClient()): Promise<string> {
  const problem = validateImageFile(file);
  if (problem) throw new Error(problem);

  const form = new FormData();
  form.append("image", file, file.name);
  let answer: unknown;

  try {
    answer = (
      await client.post("/api/upload", form, {
        timeout: UPLOAD_TIMEOUT_MS,
      })
    ).data;
  } catch (error) {
    if (isOutOfReach(error)) return readFileAsDataUrl(withImageType(file));
    throw error;
  }

  const url = asText(asRecord(answer).url);
  if (!url) throw new Error(tr("Erreur lors de l'upload"));
  return url;
}

/** What to tell the person about a failed upload. */
export function uploadErrorMessage(error: unknown): string {
  const { status, body } = failedAnswer(error);
  const said = asText(body.message) || asText(body.error);
  if (said) return said;
  return status === 413 ? tooLarge() : asText(asRecord(error).message) || tr("Erreur lors de l'upload");
}
