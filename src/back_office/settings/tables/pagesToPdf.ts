import { zlibSync } from "fflate";

/** One page as grey pixels, row by row: 0 is black. */
export interface GreyPage {
  width: number;
  height: number;
  pixels: Uint8Array;
}

/** A4 in points. */
const PAGE = { width: 595, height: 842 };

/** A document of drawn pages: drawn, because a document's own letters are those of few languages. */
export function pagesToPdf(pages: readonly GreyPage[]): Uint8Array<ArrayBuffer> {
  const encoder = new TextEncoder();
  const parts: Uint8Array[] = [];
  const offsets: number[] = [];
  let length = 0;

  const add = (part: Uint8Array | string) => {
    const bytes = typeof part === "string" ? encoder.encode(part) : part;
    parts.push(bytes);
    length += bytes.length;
  };

  const object = (dictionary: string, stream?: Uint8Array) => {
    offsets.push(length);
    add(`${offsets.length} 0 obj\n<< ${dictionary}${stream ? ` /Length ${stream.length}` : ""} >>\n`);

    if (stream) {
      add("stream\n");
      add(stream);
      add("\nendstream\n");
    }

    add("endobj\n");
  };

  // Objects 1 and 2 are the catalogue and the list of pages; each page takes three.
  const firstOf = (index: number) => 3 + index * 3;
  add("%PDF-1.4\n");
  object("/Type /Catalog /Pages 2 0 R");
  object(
    `/Type /Pages /Count ${pages.length} /Kids [${pages.map((_page, index) => `${firstOf(index)} 0 R`).join(" ")}]`,
  );
  pages.forEach(({ width, height, pixels }, index) => {
    const first = firstOf(index);
    object(
      `/Type /Page /Parent 2 0 R /MediaBox [0 0 ${PAGE.width} ${PAGE.height}] /Contents ${first + 1} 0 R /Resources << /XObject << /Im ${first + 2} 0 R >> >>`,
    );
    object("", encoder.encode(`${PAGE.width} 0 0 ${PAGE.height} 0 0 cm /Im Do`));
    object(
      `/Type /XObject /Subtype /Image /Width ${width} /Height ${height} /ColorSpace /DeviceGray /BitsPerComponent 8 /Filter /FlateDecode`,
      zlibSync(pixels),
    );
  });
  const start = length;
  add(
    `xref\n0 ${offsets.length + 1}\n0000000000 65535 f \n${offsets.map((offset) => `${String(offset).padStart(10, "0")} 00000 n \n`).join("")}`,
  );
  add(`trailer\n<< /Size ${offsets.length + 1} /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`);
  const file = new Uint8Array(length);
  let at = 0;

  for (const part of parts) {
    file.set(part, at);
    at += part.length;
  }

  return file;
}
