import { tr } from "@/i18n";

const EXTENSIONS: Readonly<Record<string, string>> = {
  "image/jpeg": "jpg",
  "image/png": "png",
  "image/webp": "webp",
  "image/gif": "gif",
  "image/avif": "avif",
};

export const imageTypeExtension = (type: string): string => EXTENSIONS[type] ?? "png";

const photoFile = (content: BlobPart, type: string) =>
  new File([content], `photo-actuelle.${imageTypeExtension(type)}`, { type });

const notValid = () => new Error(tr("Photo actuelle invalide."));

/** A photo that was kept on the device while the server was out of reach. */
export function dataUrlToPhotoFile(url: string): File {
  const [, type = "image/png", base64, payload = ""] =
    /^data:([^;,]+)?(?:;(?!base64,)[^;,]*)*(;base64)?,(.*)$/s.exec(url) ?? [];

  if (!payload) throw notValid();

  try {
    if (!base64) return photoFile(decodeURIComponent(payload), type);

    return photoFile(
      Uint8Array.from(atob(payload), (character) => character.charCodeAt(0)),
      type,
    );
  } catch {
    throw notValid();
  }
}

/** The photo behind an address, as a file that can be cropped again. */
export async function currentPhotoToFile(url: string): Promise<File> {
  if (url.startsWith("data:")) return dataUrlToPhotoFile(url);

  // oxlint-disable-next-line no-restricted-globals -- another server must not see the till's token
  const answer = await fetch(url, { credentials: "include" }).catch(() => undefined);
  if (!answer?.ok) throw new Error(tr("Photo actuelle impossible a charger."));

  const content = await answer.blob();
  if (!content.type.startsWith("image/")) throw notValid();
  return photoFile(content, content.type);
}
