import { encodeWpc1252 } from "../escpos/codePages";
import { buildLabelLines, LABEL_MM, type LabelLine, type LabelPayload, placeLabelLines } from "./labelLines";

/** The strip between two labels of a roll. */
const GAP_MM = 2;
/** The printer's own letters that are 16 dots wide, as the lines were cut for. */
const FONT = "3";

/** A quote or a line's end would end the text, and what follows would be a command. */
const quoted = (text: string) => `"${text.replace(/\s/g, " ").replaceAll("\\", "/").replaceAll('"', '\\["]')}"`;

const commandsOf = (label: readonly LabelLine[]): string[] => [
  "CLS",
  ...placeLabelLines(label).map(
    ({ line: { text, large }, x, y }) => `TEXT ${x},${y},"${FONT}",0,${large ? "2,2" : "1,1"},${quoted(text)}`,
  ),
  "PRINT 1",
];

/** What a label printer gets, and the same for people to read. */
export interface LabelJob {
  bytes: Uint8Array;
  text: string;
}

function labelJob(labels: ReadonlyArray<readonly LabelLine[]>): LabelJob {
  const commands = [
    `SIZE ${LABEL_MM.width} mm,${LABEL_MM.height} mm`,
    `GAP ${GAP_MM} mm,0 mm`,
    "CODEPAGE 1252",
    ...labels.flatMap(commandsOf),
  ];

  return {
    bytes: Uint8Array.from(commands.flatMap((command) => [...encodeWpc1252(command), 0x0d, 0x0a])),
    text: labels.map((label) => label.map(({ text }) => text).join("\n")).join("\n======== étiquette\n"),
  };
}

export const orderLabels = (payload: LabelPayload): LabelJob => labelJob(buildLabelLines(payload));

export const testLabel = (message = ""): LabelJob =>
  labelJob([
    ["VARNO", "Test imprimante", message]
      .filter(Boolean)
      .map((text, index) => ({ text: text.slice(0, 24), large: index === 0 })),
  ]);
