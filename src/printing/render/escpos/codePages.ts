export type CodePage = "PC858" | "WPC1252";

/** What the printer calls each page. */
export const CODE_PAGE_NUMBERS: Readonly<Record<CodePage, number>> = { PC858: 19, WPC1252: 16 };

const REPLACEMENT = 0x3f;

/** The characters of the bytes 0x80 to 0xFF. */
const PC858_UPPER =
  "ÇüéâäàåçêëèïîìÄÅ" +
  "ÉæÆôöòûùÿÖÜø£Ø×ƒ" +
  "áíóúñÑªº¿®¬½¼¡«»" +
  "░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐" +
  "└┴┬├─┼ãÃ╚╔╩╦╠═╬¤" +
  "ðÐÊËÈ€ÍÎÏ┘┌█▄¦Ì▀" +
  "ÓßÔÒõÕµþÞÚÛÙýÝ¯´" +
  "\u00ad±‗¾¶§÷¸°¨·¹³²■\u00a0";

/** What the page lacks, in letters it has. */
const PC858_FALLBACKS: Readonly<Record<string, string>> = {
  œ: "oe",
  Œ: "OE",
  "‘": "'",
  "’": "'",
  "“": '"',
  "”": '"',
  "–": "-",
  "—": "-",
  "…": "...",
};

const WPC1252_EXTRAS: Readonly<Record<string, number>> = {
  "€": 0x80,
  "…": 0x85,
  "‘": 0x91,
  "’": 0x92,
  "“": 0x93,
  "”": 0x94,
  "–": 0x96,
  "—": 0x97,
  œ: 0x9c,
  Œ: 0x8c,
  "\u202f": 0x20,
};

const pc858Bytes = new Map([
  ...Array.from(PC858_UPPER, (character, index) => [character, 0x80 + index] as const),
  // Some printers draw a box for the page's own no-break space.
  ["\u00a0", 0x20],
  ["\u202f", 0x20],
]);

/** Printed as a space, dropped, or written as it is; undefined for what the code page decides. */
function plainByte(character: string): number | null | undefined {
  const code = character.codePointAt(0) ?? 0;
  if (code === 0x09) return 0x20;
  if ((code < 0x20 && code !== 0x0a) || code === 0x7f) return null;
  return code < 0x80 ? code : undefined;
}

function encode(text: string, upperByte: (character: string) => number | undefined): number[] {
  const bytes: number[] = [];

  for (const character of text) {
    const plain = plainByte(character);
    if (plain !== null) bytes.push(plain ?? upperByte(character) ?? REPLACEMENT);
  }

  return bytes;
}

/** A text with one character for each byte it will take, so that columns can be counted and lines broken. */
export const expandForPc858 = (text: string): string =>
  Array.from(
    text.normalize("NFC"),
    (character) => PC858_FALLBACKS[character] ?? (character.length > 1 ? "?" : character),
  ).join("");

export const encodePc858 = (text: string): number[] =>
  encode(expandForPc858(text), (character) => pc858Bytes.get(character));

export const encodeWpc1252 = (text: string): number[] =>
  encode(text.normalize("NFC"), (character) => {
    const code = character.codePointAt(0) ?? 0;
    return code >= 0xa0 && code <= 0xff ? code : WPC1252_EXTRAS[character];
  });

/** The other way round, for whoever reads printer bytes. */
export const decodePc858 = (byte: number): string =>
  byte < 0x80 ? String.fromCharCode(byte) : (PC858_UPPER[byte - 0x80] ?? "?");
