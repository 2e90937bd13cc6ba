import { decodePc858 } from "./escpos/codePages";

/** A printed line as a person sees it on paper. */
export interface PrintedLine {
  kind: "text" | "logo" | "cut";
  text: string;
  centred: boolean;
  bold: boolean;
  /** Times the normal width and height. */
  width: number;
  height: number;
}

const ESC = 0x1b;
const GS = 0x1d;
const LF = 0x0a;

/** Reads printer bytes back: for printers that exist only in a file, and for tests. */
export function readEscPos(bytes: Uint8Array): PrintedLine[] {
  const lines: PrintedLine[] = [];
  const plain = { centred: false, bold: false, width: 1, height: 1 };
  let style = { ...plain };
  let lineStyle = style;
  let text = "";

  const end = (kind: PrintedLine["kind"] = "text", content = text) => {
    lines.push({ kind, text: content, ...(content ? lineStyle : style) });
    text = "";
  };

  for (let at = 0; at < bytes.length; at++) {
    const byte = bytes[at] ?? 0;
    const [command = 0, value = 0] = bytes.subarray(at + 1, at + 3);

    if (byte === LF) end();
    else if (byte === ESC) {
      at += command === 0x40 ? 1 : 2;
      if (command === 0x40) style = { ...plain };
      else if (command === 0x61) style = { ...style, centred: value === 1 };
      else if (command === 0x45) style = { ...style, bold: value === 1 };
      else if (command === 0x21) style = { ...style, width: 1, height: 1 };
      else if (command === 0x64) for (let line = 0; line < value; line++) end();
    } else if (byte === GS && command === 0x76) {
      const [rowLow = 0, rowHigh = 0, rowsLow = 0, rowsHigh = 0] = bytes.subarray(at + 4, at + 8);
      const [rowBytes, rows] = [rowLow + 256 * rowHigh, rowsLow + 256 * rowsHigh];
      at += 7 + rowBytes * rows;
      const last = lines.at(-1);
      // The bands of one logo.
      if (last?.kind !== "logo") end("logo", "[logo]");
    } else if (byte === GS) {
      at += 2;
      if (command === 0x21) style = { ...style, width: (value >> 4) + 1, height: (value & 15) + 1 };
      else if (command === 0x56) end("cut", "");
    } else {
      if (!text) lineStyle = style;
      text += decodePc858(byte);
    }
  }

  if (text) end();
  return lines;
}

/** The document as plain text, centred lines centred, ended by its cut. */
export function readableReceipt(bytes: Uint8Array, columns: number): string {
  return readEscPos(bytes)
    .map(({ kind, text, centred, width }) => {
      if (kind === "cut") return "-".repeat(columns - 4) + " cut";
      const taken = text.length * (kind === "text" ? width : 1);
      const free = centred ? Math.max(0, Math.floor((columns - taken) / 2)) : 0;
      return (" ".repeat(free) + text).trimEnd();
    })
    .join("\n");
}
