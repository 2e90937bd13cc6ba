import type { ReceiptBuilder, ReceiptTableCell } from "../../model/receiptBuilder";
import { keepsIndent, layoutTableRows, wrapWords } from "../tableRows";
import { type CodePage, CODE_PAGE_NUMBERS, encodePc858, encodeWpc1252, expandForPc858 } from "./codePages";
import { type DecodedLogo, maxLogoDots, rasterizeLogo } from "./logo";

const ESC = 0x1b;
const GS = 0x1d;
const LF = 0x0a;
const SPACE = 0x20;
const SEPARATOR = 0x2d;
const MAX_SIZE = 7;

export type LogoDecoder = (dataUrl: string) => Promise<DecodedLogo | undefined>;

const sizeOf = (value: number) => Math.min(MAX_SIZE, Math.max(0, Math.trunc(value)));

const OPTION = /^ +> /;

/** What no line may break. The further lines of a dish's option are set off, and have less room. */
function piecesOf(part: string): string[] {
  const [first] = /^ +> [^ ]+/.exec(part) ?? [];
  if (!first) return part.split(" ");

  const rest = part.slice(first.length + 1).split(" ");
  return [first, ...rest.map((word) => " ".repeat(part.indexOf(">")) + word)];
}

/**
 * Turns a document into the bytes of a receipt printer with 32 or 48 characters a line. One encoder writes one
 * document: the cut at its end resets the printer, its code page too.
 */
export class EscPosEncoder implements ReceiptBuilder {
  private readonly out: number[] = [];
  /** Extra width and height of the characters now. */
  private size: readonly [width: number, height: number] = [0, 0];
  private isCentred = false;

  constructor(
    private readonly width: number,
    private readonly codePage: CodePage = "PC858",
    private readonly decodeImage?: LogoDecoder,
  ) {
    this.write(ESC, 0x40, ESC, 0x74, CODE_PAGE_NUMBERS[codePage]);
  }

  bytes(): Uint8Array {
    return Uint8Array.from(this.out);
  }

  text(text: string): void {
    this.write(...(this.codePage === "PC858" ? encodePc858(text) : encodeWpc1252(text)));
  }

  alignCenter(): void {
    this.isCentred = true;
    this.write(ESC, 0x61, 1);
  }

  alignLeft(): void {
    this.isCentred = false;
    this.write(ESC, 0x61, 0);
  }

  bold(on: boolean): void {
    this.write(ESC, 0x45, on ? 1 : 0);
  }

  setTextSize(width: number, height: number): void {
    this.size = [sizeOf(width), sizeOf(height)];
    this.write(GS, 0x21, 16 * this.size[0] + this.size[1]);
  }

  setTextNormal(): void {
    this.size = [0, 0];
    this.write(ESC, 0x21, 0);
  }

  newLine(): void {
    this.write(LF);
  }

  println(text: string): void {
    const parts = this.measurable(text ?? "")
      .split("\n")
      .filter(Boolean);

    this.lessWide(this.fittingWidth(parts), () =>
      this.text(`${parts.flatMap((part) => wrapWords(part, this.columns)).join("\n")}\n`),
    );
  }

  drawLine(): void {
    this.write(...Array<number>(this.columns).fill(SEPARATOR), LF);
  }

  tableCustom(cells: readonly ReceiptTableCell[]): void {
    const measured = cells.map((cell) => ({ ...cell, text: this.measurable(cell.text) }));
    // "TOTAL" and its amount belong on one line, on narrow paper too.
    const isTooWide = this.size[0] > 0 && layoutTableRows(measured, this.columns).length > 1;
    this.lessWide(isTooWide ? 0 : undefined, () => {
      for (const row of layoutTableRows(measured, this.columns)) {
        for (const cell of row) this.cell(cell, cell.cols ?? Math.floor(this.columns / row.length));
        this.newLine();
      }
    });
  }

  cut(): void {
    this.write(ESC, 0x64, 4, ESC, 0x64, 4, GS, 0x56, 0, ESC, 0x40);
    this.size = [0, 0];
  }

  async printLogo(dataUrl: string): Promise<void> {
    const logo = await this.decodeImage?.(dataUrl);
    if (!logo?.width || !logo.height) return;
    for (const byte of rasterizeLogo(logo, maxLogoDots(this.width))) this.out.push(byte);
  }

  /**
   * Very wide letters leave so few to a line that headings break, or even words: those come out less wide, at the same
   * height. Lists keep one size as long as they can: a wider line among them would look urgent. Undefined to change
   * nothing.
   */
  private fittingWidth(parts: readonly string[]): number | undefined {
    const [width] = this.size;
    const fits = (pieces: readonly string[], letters: number) =>
      pieces.every((piece) => piece.length <= this.columnsAt(letters));
    const words = parts.flatMap(piecesOf);
    const isSetOff = (letters: number) =>
      parts.every((part) => !OPTION.test(part) || keepsIndent(part, this.columnsAt(letters)));
    // "*** ANNULATION ***" is read as one line. So is a dish's option where there is no room to set off its second one.
    const isWhole = parts.every((part) => part.startsWith("*** ") || (OPTION.test(part) && !isSetOff(width)));
    const narrower = [width, 1, 0].filter((letters) => letters <= width);
    const found =
      narrower.find((letters) => fits(isWhole || (this.isCentred && letters > 1) ? parts : words, letters)) ??
      narrower.find((letters) => isSetOff(letters) && fits(words, letters)) ??
      narrower.find((letters) => fits(words, letters));

    return found === width ? undefined : found;
  }

  /** Writes with letters of this width but the present height; with the present size when none is given. */
  private lessWide(letters: number | undefined, write: () => void): void {
    const [width, height] = this.size;
    if (letters !== undefined) this.setTextSize(letters, height);
    write();
    if (letters !== undefined) this.setTextSize(width, height);
  }

  /** Characters that fit on a line at the present size: left to itself the printer would break the line anywhere. */
  private get columns(): number {
    return this.columnsAt(this.size[0]);
  }

  private columnsAt(letters: number): number {
    return Math.max(1, Math.floor(this.width / (letters + 1)));
  }

  /** "œ" prints as two letters: counted as one, its line would run over. */
  private measurable(text: string): string {
    return this.codePage === "PC858" ? expandForPc858(text) : text.normalize("NFC");
  }

  private cell({ text, align, bold }: ReceiptTableCell, columns: number): void {
    const free = Math.max(0, columns - text.length);
    const before = { LEFT: 0, CENTER: Math.ceil(free / 2), RIGHT: free }[align ?? "LEFT"];
    if (bold) this.bold(true);
    this.spaces(before);
    this.text(text);
    this.spaces(free - before);
    if (bold) this.bold(false);
  }

  private spaces(count: number): void {
    this.write(...Array<number>(count).fill(SPACE));
  }

  private write(...bytes: number[]): void {
    this.out.push(...bytes);
  }
}
