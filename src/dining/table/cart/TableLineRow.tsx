import { memo } from "react";
import type { Product } from "@/core/menu/menu";
import { discardLineChanges } from "@/kitchen/table/tableChanges";
import { hasOptionGroups } from "@/register/options/catalogProducts";
import { isWaiting } from "@/tables/rules/lines";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import type { Placed } from "@/ui/page/useGaps";
import { callKeptDish } from "./callKeptDish";
import { addOneMore, takeOneLess } from "./oneMore";
import { TableLineCard } from "./TableLineCard";

/** What is asked of one line, in a dialog of its own. */
export interface LineRequest {
  kind: "cancel" | "transfer" | "discount" | "options";
  lineId: string;
}

/** What the member at the till may do with a line. */
export interface LineRights {
  canVoid: boolean;
  canMove: boolean;
  canDiscount: boolean;
}

export interface TableLineRowProps extends LineRights {
  tableId: string;
  line: Placed<TableLine>;
  product: Product | undefined;
  shortage: string | undefined;
  isNoteOpen: boolean;
  onNote: (lineId: string | null) => void;
  onShowInfo: (product: Product) => void;
  onRequest: (request: LineRequest) => void;
}

/**
 * A line of the table with what can be done to it. Drawn again only when its own line changes: a large party has sixty.
 */
export const TableLineRow = memo(function TableLineRow(props: TableLineRowProps) {
  const { tableId, line, product, shortage, isNoteOpen, onNote, onShowInfo, onRequest } = props;
  const { canVoid, canMove, canDiscount } = props;
  const store = tableStore.getState();
  const ask = (kind: LineRequest["kind"]) => () => onRequest({ kind, lineId: line.id });
  const mayChange = !line.sent || canVoid;
  const canEditOptions = hasOptionGroups(product) && line.paidQuantity === 0 && mayChange;

  return (
    <TableLineCard
      line={line}
      shortage={shortage}
      isNoteOpen={isNoteOpen}
      onShowInfo={product && (() => onShowInfo(product))}
      onLess={() => takeOneLess(tableId, line)}
      onMore={() => addOneMore(tableId, line)}
      onToggleNote={() => onNote(isNoteOpen ? null : line.id)}
      onNoteChange={(note) => store.setItemNote(tableId, line.id, note)}
      onToggleHold={() => store.setItemHold(tableId, line.id, !line.isHeld)}
      onCancel={line.sent && canVoid ? ask("cancel") : undefined}
      onTransfer={canMove ? ask("transfer") : undefined}
      onDiscount={canDiscount ? ask("discount") : undefined}
      onEditOptions={canEditOptions ? ask("options") : undefined}
      onDiscardModification={
        line.pendingOptions || line.pendingCancel ? () => discardLineChanges(tableId, line.id) : undefined
      }
      // Beside a change that is still to be sent, the button would seem to send that.
      onCall={line.sent && line.isKeptBack && !isWaiting(line) ? () => void callKeptDish(line) : undefined}
    />
  );
});
