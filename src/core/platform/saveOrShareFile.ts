import { requireNativePlugin } from "./nativePlugins";
import { isNativePlatform } from "./platform";

const safeFileName = (name: string) => name.replace(/[\\/:*?"<>|]/g, "_") || "export.csv";

/** The bytes in pieces: a spreadsheet has more of them than a call takes arguments. */
function toBase64(bytes: Uint8Array): string {
  const PIECE = 0x8000;
  let text = "";
  for (let start = 0; start < bytes.length; start += PIECE)
    text += String.fromCharCode(...bytes.subarray(start, start + PIECE));
  return btoa(text);
}

async function bytesOf(content: Blob | ArrayBuffer | Uint8Array): Promise<Uint8Array> {
  if (content instanceof Uint8Array) return content;
  return new Uint8Array(content instanceof Blob ? await content.arrayBuffer() : content);
}

const KEEP_MS = 60_000;

function download(name: string, data: Blob) {
  const url = URL.createObjectURL(data);
  const link = document.createElement("a");
  link.href = url;
  link.download = name;
  document.body.append(link);
  link.click();
  link.remove();
  // Some browsers read the data only after the click has returned, or once the person has said where to put the file.
  setTimeout(() => URL.revokeObjectURL(url), KEEP_MS);
}

/**
 * Hands a file to the person: the share sheet on phones and tablets, a download elsewhere. Failures reach the caller.
 */
export async function saveOrShareFile(
  fileName: string,
  content: string | Blob | ArrayBuffer | Uint8Array<ArrayBuffer>,
  contentType = "text/csv",
): Promise<void> {
  const name = safeFileName(fileName);

  if (isNativePlatform()) {
    const files = requireNativePlugin("files");
    const address = await files.write(
      typeof content === "string" ? { name, text: content } : { name, base64: toBase64(await bytesOf(content)) },
    );

    await files.share({ title: name, dialogTitle: name, files: [address] });
    return;
  }

  if (content instanceof Blob) download(name, content);
  else
    download(
      name,
      new Blob([content], { type: typeof content === "string" ? `${contentType};charset=utf-8` : contentType }),
    );
}
