const SLICE = 32_768;

/** Base64 of printer bytes. In slices: a logo has more bytes than a call takes arguments. */
export function encodeBase64Bytes(bytes: Uint8Array): string {
  let characters = "";
  for (let at = 0; at < bytes.length; at += SLICE) characters += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  return btoa(characters);
}
