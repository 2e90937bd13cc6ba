/** The kinds of picture that the till shows, told by their first bytes: names and declared types can say anything. */
const SIGNATURES: ReadonlyArray<{ extension: string; type: string; matches: (head: Buffer) => boolean }> = [
  { extension: "jpg", type: "image/jpeg", matches: (head) => head[0] === 0xff && head[1] === 0xd8 && head[2] === 0xff },
  {
    extension: "png",
    type: "image/png",
    // A file shorter than eight bytes gives a shorter slice, which is unequal and does not throw.
    matches: (head) => head.subarray(0, 8).equals(Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])),
  },
  { extension: "gif", type: "image/gif", matches: (head) => /^GIF8[79]a/.test(head.toString("latin1", 0, 6)) },
  {
    extension: "webp",
    type: "image/webp",
    // RIFF also holds other formats, such as WAV sound, so the name at byte 8 decides; the four
    // bytes between are the length.
    matches: (head) => head.toString("latin1", 0, 4) === "RIFF" && head.toString("latin1", 8, 12) === "WEBP",
  },
  { extension: "avif", type: "image/avif", matches: (head) => /^ftypavi[fs]/.test(head.toString("latin1", 4, 12)) },
  {
    extension: "heic",
    type: "image/heic",
    // The first four bytes are a length that varies, so the test starts at "ftyp" and the brand
    // after it.
    matches: (head) => /^ftyp(heic|heix|hevc|hevx|heim|heis|mif1|msf1)/.test(head.toString("latin1", 4, 12)),
  },
];

/**
 * Gives undefined for content that matches no signature.
 */
export const imageKind = (content: Buffer) => SIGNATURES.find(({ matches }) => matches(content));
export const imageTypeOf = (fileName: string): string | undefined =>
  SIGNATURES.find(({ extension }) => fileName.endsWith(`.${extension}`))?.type;
