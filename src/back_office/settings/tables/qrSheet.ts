import { create } from "qrcode";
import { type GreyPage, pagesToPdf } from "./pagesToPdf";

export interface QrEntry {
  title: string;
  url: string;
}

/** A4 at 150 dots an inch. */
const PAGE = { width: 1240, height: 1754, margin: 70 };
const COLUMNS = 2;
const ROWS = 3;
const CELL = { width: (PAGE.width - 2 * PAGE.margin) / COLUMNS, height: (PAGE.height - 2 * PAGE.margin) / ROWS };
const CODE_SIZE = 400;
const QUIET_MODULES = 4;

/** Whole pixels for each module: a blurred code is read badly. */
function drawCode(pen: CanvasRenderingContext2D, url: string, centre: number, top: number): void {
  const { modules } = create(url, { errorCorrectionLevel: "M" });
  const dot = Math.floor(CODE_SIZE / (modules.size + 2 * QUIET_MODULES));
  const left = Math.round(centre - (dot * modules.size) / 2);

  for (let row = 0; row < modules.size; row++) {
    for (let column = 0; column < modules.size; column++) {
      if (modules.get(row, column)) pen.fillRect(left + column * dot, Math.round(top) + row * dot, dot, dot);
    }
  }
}

function drawPage(entries: readonly QrEntry[], subtitle: string): GreyPage {
  const canvas = document.createElement("canvas");
  canvas.width = PAGE.width;
  canvas.height = PAGE.height;
  const pen = canvas.getContext("2d", { willReadFrequently: true });
  if (!pen) throw new Error("This device cannot draw");

  pen.fillStyle = "#fff";
  pen.fillRect(0, 0, PAGE.width, PAGE.height);
  pen.fillStyle = "#000";
  pen.strokeStyle = "#bbb";
  pen.textAlign = "center";
  entries.forEach(({ title, url }, index) => {
    const left = PAGE.margin + (index % COLUMNS) * CELL.width;
    const top = PAGE.margin + Math.floor(index / COLUMNS) * CELL.height;
    const centre = left + CELL.width / 2;
    pen.strokeRect(left, top, CELL.width, CELL.height);
    pen.font = "bold 44px sans-serif";
    pen.fillText(title, centre, top + 62, CELL.width - 40);
    drawCode(pen, url, centre, top + 100);
    pen.font = "24px sans-serif";
    pen.fillText(subtitle, centre, top + CELL.height - 24, CELL.width - 40);
  });
  const { data } = pen.getImageData(0, 0, PAGE.width, PAGE.height);

  return {
    width: PAGE.width,
    height: PAGE.height,
    pixels: Uint8Array.from({ length: data.length / 4 }, (_pixel, index) => data[index * 4] ?? 0),
  };
}

/** The codes of all tables on sheets to print and cut. */
export function qrSheet(entries: readonly QrEntry[], subtitle: string): Uint8Array<ArrayBuffer> {
  const perPage = COLUMNS * ROWS;
  const pages = Array.from({ length: Math.ceil(entries.length / perPage) }, (_page, index) =>
    entries.slice(index * perPage, (index + 1) * perPage),
  );

  return pagesToPdf(pages.map((page) => drawPage(page, subtitle)));
}
