import type { PrintedLine } from "@/printing/render/readable";

/* In printer dots: what a receipt printer's normal character takes. */
const CHARACTER_WIDTH = 12;
const CHARACTER_HEIGHT = 24;
const LINE_GAP = 6;
const LOGO_HEIGHT = 120;
/** Every cut winds the paper on, past the blade: no margin that anybody sees. */
const LINES_TO_THE_BLADE = 8;

function heightOf({ kind, height }: PrintedLine): number {
  if (kind === "logo") return LOGO_HEIGHT;
  return kind === "cut" ? 0 : CHARACTER_HEIGHT * height + LINE_GAP;
}

/** The lines with their distance from the head of the paper, and the paper's length. */
function layOut(lines: readonly PrintedLine[]): { placed: Array<{ line: PrintedLine; y: number }>; length: number } {
  const cut = lines.findIndex(({ kind }) => kind === "cut");
  const shown = cut === -1 ? lines : lines.slice(0, Math.max(0, cut - LINES_TO_THE_BLADE));
  let length = 0;
  const placed = shown.map((line) => {
    const y = length;
    length += heightOf(line);
    return { line, y };
  });

  return { placed, length };
}

interface PaperLinesProps {
  lines: readonly PrintedLine[];
  /** Characters of a normal line. */
  columns: number;
  logo: string | null;
  label: string;
}

/** Draws printed lines in the proportions of the paper: what is twice as wide there is twice as wide here. */
export function PaperLines({ lines, columns, logo, label }: PaperLinesProps) {
  const width = columns * CHARACTER_WIDTH;
  const { placed, length: paper } = layOut(lines);

  return (
    <svg role="img" aria-label={label} viewBox={`0 0 ${width} ${Math.max(1, paper)}`} className="w-full font-mono">
      {placed.map(({ line, y }, index) => {
        if (line.kind === "logo")
          return (
            logo && (
              <image
                key={index}
                href={logo}
                x={0}
                y={y}
                width={width}
                height={LOGO_HEIGHT}
                className="grayscale contrast-[1000%]"
              />
            )
          );

        const text = line.text.trimEnd();
        if (!text) return null;

        const length = text.length * CHARACTER_WIDTH;
        const x = line.centred ? Math.max(0, (width - length * line.width) / 2) : 0;

        return (
          <text
            key={index}
            transform={`translate(${x} ${y + 19 * line.height}) scale(${line.width} ${line.height})`}
            textLength={length}
            fontSize={20}
            fontWeight={line.bold ? 700 : 400}
            fill="currentColor"
            style={{ whiteSpace: "pre" }}
          >
            {text}
          </text>
        );
      })}
    </svg>
  );
}
