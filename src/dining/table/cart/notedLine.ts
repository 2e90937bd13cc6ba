import type { TableLine } from "@/tables/store/tableData";

/**
 * The line that a note is typed on by now. What was typed since the press to send is on the changed dish, behind what
 * the kitchen got.
 */
export function notedLine(lines: readonly TableLine[], lineId: string | null): TableLine | undefined {
  const at = lines.findIndex(({ id }) => id === lineId);
  const [line, next] = at < 0 ? [] : lines.slice(at, at + 2);
  const isChanged = line?.sent && line.pendingCancel && next?.menuItemId === line.menuItemId;
  return isChanged ? notedLine(lines, next?.id ?? null) : line;
}
