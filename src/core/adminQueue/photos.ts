import { asRecord } from "@/core/lib/json";
import { mapTexts, textsIn } from "./tempIds";

/** What this queue needs of an HTTP client: the shared one, or the one that a package was given. */
export interface MutationClient {
  post: (path: string, data?: unknown, config?: object) => Promise<{ data: unknown }>;
  put: MutationClient["post"];
  patch: MutationClient["post"];
  delete: (path: string, config?: object) => Promise<{ data: unknown }>;
}

/**
 * A drawing kept as text is the server's own, and goes back as it came: no till picks one, and no server takes it as an
 * upload.
 */
const IMAGE_DATA = /^data:image\/(?!svg)/;
/** A photo taken on a phone, over the weak network of a back kitchen. */
const UPLOAD_TIMEOUT_MS = 60_000;

function dataUrlToBlob(dataUrl: string): Blob {
  const comma = dataUrl.indexOf(",");
  const header = dataUrl.slice("data:".length, comma);
  const content = dataUrl.slice(comma + 1);
  const type = header.split(";")[0] ?? "";
  if (!/;base64$/i.test(header)) return new Blob([decodeURIComponent(content)], { type });
  return new Blob([Uint8Array.from(atob(content), (letter) => letter.charCodeAt(0))], { type });
}

export async function uploadDataImage(client: MutationClient, dataUrl: string): Promise<string> {
  const form = new FormData();
  form.append("image", dataUrlToBlob(dataUrl), `offline-image-${Date.now()}.png`);
  const { data } = await client.post("/api/upload", form, {
    timeout: UPLOAD_TIMEOUT_MS,
  });
  const { url } = asRecord(data);
  if (typeof url !== "string" || url === "") throw new Error("The upload was answered without an address");
  return url;
}

/** The record with its photos on the server: a photo kept as text must never end up inside the record itself. */
export async function withUploadedPhotos(client: MutationClient, data: unknown): Promise<unknown> {
  const photos = [...new Set(textsIn(data).filter((text) => IMAGE_DATA.test(text)))];
  if (photos.length === 0) return data;
  const urls = new Map(
    await Promise.all(photos.map(async (photo) => [photo, await uploadDataImage(client, photo)] as const)),
  );

  return mapTexts(data, (text) => urls.get(text) ?? text);
}
