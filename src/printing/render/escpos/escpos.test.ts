// @vitest-environment node
import { deflateSync } from "node:zlib";
import { describe, expect, it } from "vitest";
import { renderTestPage } from "../templates/testPage";
import { decodeLogoImage } from "./decodeLogoImage";
import { encodeBase64Bytes } from "./encodeBase64Bytes";
import { EscPosEncoder } from "./EscPosEncoder";
import { binarizeLogo, type DecodedLogo } from "./logo";

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString("hex");
const START = "1b401b7413";

/** What the encoder adds for these calls. */
function written(write: (encoder: EscPosEncoder) => void, width = 48): string {
  const encoder = new EscPosEncoder(width);
  write(encoder);
  return hex(encoder.bytes()).slice(START.length);
}

const ascii = (text: string) => Buffer.from(text, "latin1").toString("hex");

describe("printer commands", () => {
  it("start the printer with its code page", () => {
    expect(hex(new EscPosEncoder(48).bytes())).toBe(START);
    expect(hex(new EscPosEncoder(48, "WPC1252").bytes())).toBe("1b401b7410");
  });

  it.each<[string, (encoder: EscPosEncoder) => void, string]>([
    ["centre", (e) => e.alignCenter(), "1b6101"],
    ["left", (e) => e.alignLeft(), "1b6100"],
    ["bold", (e) => (e.bold(true), e.bold(false)), "1b45011b4500"],
    ["normal size", (e) => e.setTextNormal(), "1b2100"],
    ["width before height", (e) => e.setTextSize(2, 1), "1d2121"],
    ["sizes out of range", (e) => (e.setTextSize(9, -1), e.setTextSize(2.7, 1.2)), "1d21701d2121"],
    ["separator", (e) => e.drawLine(), `${"2d".repeat(48)}0a`],
    ["separator in double width", (e) => (e.setTextSize(1, 0), e.drawLine()), `1d2110${"2d".repeat(24)}0a`],
    ["cut", (e) => e.cut(), "1b64041b64041d56001b40"],
    ["empty line", (e) => e.println(""), "0a"],
    ["long word", (e) => e.println("a".repeat(100)), `${"61".repeat(48)}0a${"61".repeat(48)}0a616161610a`],
    ["line feeds", (e) => e.println("a\n\nb"), "610a620a"],
  ])("%s", (_name, write, bytes) => expect(written(write)).toBe(bytes));

  it("writes each character as the printer's page has it", () => {
    expect(written((e) => e.text("€ é°─·\tœ…🍣Š\r\u00a0"))).toBe("d52082f8c4fa206f652e2e2e3f3f20");
    const western = new EscPosEncoder(48, "WPC1252");
    western.text("€é\u00a0’œ寿");
    expect(hex(western.bytes()).slice(START.length)).toBe("80e9a0929c3f");
  });

  it("keeps a row on its line whatever letters it holds", () => {
    const row = (width: number, size: number, label: string) =>
      written((e) => {
        if (size) e.setTextSize(size, 1);
        e.tableCustom([
          { text: label, width: 0.7, bold: true },
          { text: "9.50 €", width: 0.3, align: "RIGHT" },
        ]);
      }, width);

    expect(row(32, 0, "Œuf")).toBe(`1b4501${ascii("OEuf".padEnd(22))}1b4500${ascii("    9.50 ")}d50a`);
    expect(row(32, 0, "🍔 Tarte")).toBe(`1b4501${ascii("? Tarte".padEnd(22))}1b4500${ascii("    9.50 ")}d50a`);
    // Double width leaves 16 columns: too few for both, so the letters keep their height only.
    expect(row(32, 1, "TOTAL TTC:")).toBe(
      `1d21111d21011b4501${ascii("TOTAL TTC:".padEnd(22))}1b4500${ascii("    9.50 ")}d50a1d2111`,
    );
  });

  it("breaks enlarged text at words, and narrows a heading before it breaks", () => {
    expect(written((e) => (e.setTextSize(2, 1), e.println("2x  Burger du Comptoir")))).toBe(
      `1d2121${ascii("2x  Burger du\nComptoir\n")}`,
    );
    expect(written((e) => (e.alignCenter(), e.setTextSize(2, 2), e.println("TABLE 12 - N° 0042")))).toBe(
      `1b61011d21221d2112${ascii("TABLE 12 - N")}f8${ascii(" 0042\n")}1d2122`,
    );
  });

  it("prints a test page that shows accents, the euro sign and the feed it was given", () => {
    const page = written((e) => renderTestPage(e, "Claire", 20));
    expect(page).toContain(`${ascii("  euro: ")}d50a`);
    expect(page).toContain(ascii("Claire\n"));
    expect(page.endsWith(`${ascii("Imprimante configuree !\n")}${"0a".repeat(12)}1b64041b64041d56001b40`)).toBe(true);
  });

  it("passes long documents on in base64", () => {
    const bytes = Uint8Array.from({ length: 70_001 }, (_, index) => index % 251);
    expect(encodeBase64Bytes(bytes)).toBe(Buffer.from(bytes).toString("base64"));
  });
});

describe("logos", () => {
  const image = (
    width: number,
    height: number,
    colourAt: (x: number, y: number) => [number, number, number, number],
  ): DecodedLogo => ({
    width,
    height,
    data: Uint8Array.from(
      Array.from({ length: width * height }, (_, at) => colourAt(at % width, Math.floor(at / width))).flat(),
    ),
  });

  const printed = async (width: number, logo?: DecodedLogo) => {
    const encoder = new EscPosEncoder(width, "PC858", logo && (async () => logo));
    await encoder.printLogo("data:image/png;base64,");
    return encoder.bytes().subarray(START.length / 2);
  };

  it("are sent in bands, no wider than the paper", async () => {
    const bytes = await printed(
      48,
      image(600, 300, () => [0, 0, 0, 255]),
    );
    const bands = [64, 64, 64, 64, 32];
    let at = 0;

    for (const rows of bands) {
      expect(hex(bytes.subarray(at, at + 8))).toBe(`1d7630304800${rows.toString(16)}00`);
      expect(bytes.subarray(at + 8, at + 8 + rows * 72).every((byte) => byte === 0xff)).toBe(true);
      at += 8 + rows * 72;
    }

    expect(at).toBe(bytes.length);
  });

  it("print dark dots, and nothing where the picture is transparent", async () => {
    const bytes = await printed(
      32,
      image(10, 2, (x, y) => (x % 2 === 0 ? [20, 20, 20, 255] : y === 0 ? [0, 0, 0, 0] : [200, 200, 200, 255])),
    );

    expect(hex(bytes)).toBe("1d76303002000200aa80aa80");
    expect(await printed(32)).toHaveLength(0);
  });

  it("become black on white, whichever way round they were drawn", () => {
    const drawing = (ink: number, ground: number) =>
      image(10, 1, (x) => (x < 2 ? [ink, ink, ink, 255] : [ground, ground, ground, 255])).data;
    const [dark, light] = [drawing(10, 240), drawing(240, 10)];
    expect([binarizeLogo(dark), binarizeLogo(light)]).toEqual([false, true]);
    for (const pixels of [dark, light])
      expect(Array.from({ length: 10 }, (_, x) => pixels[x * 4])).toEqual([
        0, 0, 255, 255, 255, 255, 255, 255, 255, 255,
      ]);
  });

  it("are read from a PNG as browsers write it", async () => {
    const logo = await decodeLogoImage(
      "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAYAAAAFCAYAAABmWJ3mAAAAeElEQVR4ATSMvwpAcBSF7++yYMIr2GwGoSQxyCS7TRlMdlmVVUYTL+ABDMrDeAld+XeWU6fzfajpBjmWSUloU5G6VGce9WVAqEo8KCKCKnFPJ9MG9rACviMP47Kzdt4YfEHle7a5T2MV0tFEcHbxT7yaWycL7NFeAAAA//9VO2m5AAAABklEQVQDAEmXHDv/XmbVAAAAAElFTkSuQmCC",
    );

    expect(Array.from(logo?.data ?? []).join(" ")).toBe(
      "36 43 50 255 58 56 54 255 80 68 57 255 103 82 61 255 124 93 63 255 147 107 67 255 55 54 54 255 76 66 56 255 99 79 60 255 121 92 63 255 204 0 0 255 204 0 0 255 73 64 56 255 95 77 60 255 0 0 0 0 0 0 0 0 204 0 0 255 204 0 0 255 91 75 59 255 113 87 62 255 135 100 65 255 157 113 68 255 180 126 72 255 201 138 74 255 109 85 61 255 132 98 65 255 153 110 67 255 176 124 71 255 197 135 73 255 220 149 77 255",
    );
  });

  it("are read with a palette, a few greys or every filter", async () => {
    const png = (
      colour: number,
      depth: number,
      width: number,
      rows: number[][],
      more: Array<[string, number[]]> = [],
    ) => {
      const chunk = (name: string, data: Uint8Array | number[]) =>
        Buffer.concat([
          Buffer.from([0, 0, data.length >> 8, data.length & 255]),
          Buffer.from(name),
          Buffer.from(data),
          Buffer.alloc(4),
        ]);
      const header = [0, 0, 0, width, 0, 0, 0, rows.length, depth, colour, 0, 0, 0];
      const file = [
        Buffer.from("89504e470d0a1a0a", "hex"),
        chunk("IHDR", header),
        ...more.map(([name, data]) => chunk(name, data)),
        chunk("IDAT", deflateSync(Buffer.from(rows.flat()))),
        chunk("IEND", []),
      ];

      return `data:image/png;base64,${Buffer.concat(file).toString("base64")}`;
    };

    const pixels = async (dataUrl: string) => Array.from((await decodeLogoImage(dataUrl))?.data ?? []);
    expect(
      await pixels(
        png(
          3,
          2,
          3,
          [[0, 0b00_01_10_00]],
          [
            ["PLTE", [1, 2, 3, 4, 5, 6, 7, 8, 9]],
            ["tRNS", [0]],
          ],
        ),
      ),
    ).toEqual([1, 2, 3, 0, 4, 5, 6, 255, 7, 8, 9, 255]);
    expect(await pixels(png(0, 1, 3, [[0, 0b1010_0000]]))).toEqual([
      255, 255, 255, 255, 0, 0, 0, 255, 255, 255, 255, 255,
    ]);
    const greys = await pixels(
      png(0, 8, 3, [
        [0, 10, 20, 30],
        [1, 10, 10, 10],
        [2, 1, 1, 1],
        [3, 5, 5, 5],
        [4, 1, 1, 1],
      ]),
    );

    expect(greys.filter((_, index) => index % 4 === 0)).toEqual([
      10, 20, 30, 10, 20, 30, 11, 21, 31, 10, 20, 30, 11, 21, 31,
    ]);
    for (const broken of ["data:image/png;base64,AAAA", "data:image/png;base64,!", png(2, 8, 1, [])])
      expect((await decodeLogoImage(broken))?.data.length ?? 0).toBe(0);
  });
});
