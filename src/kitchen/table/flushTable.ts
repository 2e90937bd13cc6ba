import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { isExternalLine, unpaidQuantity } from "@/tables/rules/lines";
import type { TableLine } from "@/tables/store/tableData";
import { sendTableItemsToKitchen, settleTableSends } from "./sendTableItems";
import { countPendingModifications, sendTableModifications } from "./tableChanges";
import { linesOf, type TableSendRequest } from "./tableSends";

/** What of a table still goes to the kitchen before these lines are paid, and what of them was kept for later. */
export function partitionUnsentLines(
  lines: readonly TableLine[],
  paid: readonly string[] | "all",
): { toSend: TableLine[]; heldInPayment: TableLine[] } {
  const unsent = lines.filter((line) => !line.sent && unpaidQuantity(line) > 0 && !isExternalLine(line));

  return {
    toSend: unsent.filter(({ isHeld }) => !isHeld),
    heldInPayment: unsent.filter(({ id, isHeld }) => isHeld && (paid === "all" || paid.includes(id))),
  };
}

export interface TableFlush extends Omit<TableSendRequest, "items"> {
  /** The lines about to be paid. */
  paidItemIds: readonly string[] | "all";
}

/**
 * Brings the server's orders up to the table before money is taken for it. False: something stands in the way, and was
 * told.
 */
export async function flushTableChanges({ paidItemIds, ...table }: TableFlush): Promise<boolean> {
  const { tableId } = table;
  if (!(await settleTableSends(tableId))) return false;

  const isSomeNoted = () => countPendingModifications(linesOf(tableId)) > 0;
  if (isSomeNoted()) await sendTableModifications(tableId);

  if (isSomeNoted()) {
    toast(tr("Des modifications d'articles n'ont pas pu être envoyées : la table n'est pas encaissée."), "error");
    return false;
  }

  const { toSend, heldInPayment } = partitionUnsentLines(linesOf(tableId), paidItemIds);

  if (heldInPayment.length > 0) {
    toast(tr("Articles « Plus tard » pas encore envoyés en cuisine : envoie-les avant d'encaisser."), "error");
    return false;
  }

  await sendTableItemsToKitchen({ ...table, items: toSend });
  return !linesOf(tableId).some(({ id, sent }) => !sent && toSend.some((line) => line.id === id));
}
