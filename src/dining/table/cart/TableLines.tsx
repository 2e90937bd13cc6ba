import { memo, useRef, useState } from "react";
import type { Product } from "@/core/menu/menu";
import { type Shortages, shortageIn } from "@/register/catalog/shortages";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { TableLine } from "@/tables/store/tableData";
import { useGaps } from "@/ui/page/useGaps";
import { TableLineRow, type TableLineRowProps } from "./TableLineRow";

const BLOCK_LINES = 5;

interface TableLinesProps extends Omit<TableLineRowProps, "line" | "product" | "shortage" | "isNoteOpen"> {
  lines: readonly TableLine[];
  products: ReadonlyMap<string, Product>;
  shortages: Shortages;
  /** The line that a note is typed on, and the one that it was when the field was opened. */
  notedId: string | undefined;
  noteLineId: string | null;
}

/**
 * The lines in blocks of about five. A line stays in its block, whatever is taken out before it: built anew, it would
 * scroll into view, and a field in it lose its cursor.
 */
function blocksOf(lines: readonly TableLine[], blockOf: Map<string, number>): TableLine[][] {
  const blocks: TableLine[][] = [[]];
  const firstAdded = lines.findLastIndex(({ id }) => blockOf.has(id)) + 1;

  lines.forEach((line, index) => {
    const last = blocks.length - 1;
    const isNext = index >= firstAdded && (blocks[last]?.length ?? 0) >= BLOCK_LINES;
    const block = Math.max(last, blockOf.get(line.id) ?? (isNext ? last + 1 : last));
    blockOf.set(line.id, block);
    while (blocks.length <= block) blocks.push([]);
    blocks[block]?.push(line);
  });

  return blocks;
}

const isSameBlock = (before: TableLinesProps, now: TableLinesProps): boolean =>
  now.lines.length === before.lines.length &&
  now.lines.every((line, index) => line === before.lines[index]) &&
  (Object.keys(now) as Array<keyof TableLinesProps>).every((name) => name === "lines" || now[name] === before[name]);

const TableLineBlock = memo(function TableLineBlock(props: TableLinesProps) {
  const { lines, products, shortages, notedId, noteLineId, ...row } = props;
  if (lines.every((line) => unpaidQuantity(line) <= 0)) return null;

  // Whoever is typing keeps the field under the cursor, although the answer has made another line of it.
  const keyOf = ({ id }: TableLine) => {
    if (id === notedId) return noteLineId;
    return id === noteLineId ? `${id}-sent` : id;
  };

  return (
    <div className="[contain:layout_paint_style]">
      {/* The browser keeps the painting of a contained block only where something positioned is in it. */}
      <div className="relative">
        {lines.map((line) => (
          <TableLineRow
            key={keyOf(line)}
            {...row}
            line={line}
            product={products.get(line.productId ?? line.menuItemId)}
            shortage={line.sent ? undefined : shortageIn(line, shortages)}
            isNoteOpen={notedId === line.id}
          />
        ))}
      </div>
    </div>
  );
}, isSameBlock);

/** A large party has sixty lines, and a tap changes one. The blocks of the others are not drawn again, nor painted. */
export function TableLines({ lines, ...props }: TableLinesProps) {
  const [blockOf] = useState(() => new Map<string, number>());
  const list = useRef<HTMLDivElement>(null);
  const drawn = useGaps(lines, list);

  return (
    <div ref={list}>
      {blocksOf(drawn, blockOf).map((block, index) => (
        <TableLineBlock key={index} lines={block} {...props} />
      ))}
    </div>
  );
}
