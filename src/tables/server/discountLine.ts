import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";
import { isSameDiscount } from "@/core/orders/discount";
import type { LineDiscount, Order } from "@/core/orders/order";
import { setOrderItemDiscount } from "@/core/orders/service/orderService";
import { followDish } from "@/core/orders/service/saidDishes";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import { discountedUnits } from "@/tables/rules/lines";
import { grantedNow } from "@/tables/store/staff";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { isCancellationKnown } from "./cancelLine";
import { goOnFromColleague, seenLine } from "./colleagueChange";
import { atBackendLine, changeKey, itemNow, itemsAdded, type LineBefore, whileChanging } from "./lineChange";
import { finishOpenMoves } from "./moveLine";

/** Discounts a line, or so many of its units, or takes its discount off. */
export const discountTableLine = (
  tableId: string,
  line: TableLine,
  discount: LineDiscount | null,
  partQuantity?: number,
): Promise<boolean> => whileChanging(tableId, () => discountNow(tableId, line, discount, partQuantity));

/** The line of the order that has got the discount, if one has. */
function discountedLine(
  before: LineBefore,
  order: Order,
  discount: LineDiscount | null,
  quantity: number,
): string | undefined {
  const candidates =
    quantity < before.quantity
      ? itemsAdded(before, order).filter((item) => item.quantity === quantity)
      : [itemNow(before, order)];

  return candidates.find((item) => item && isSameDiscount(item.lineDiscount, discount))?.id;
}

async function discountNow(
  tableId: string,
  line: TableLine,
  chosen: LineDiscount | null,
  partQuantity?: number,
): Promise<boolean> {
  const discount = grantedNow(chosen);
  const { sessions, setItemLineDiscount } = tableStore.getState();
  const session = sessions[tableId];
  if (!session) return false;

  const part = discountedUnits(line, partQuantity);
  let partLineId: string | undefined;

  if (line.sent) {
    if (trainingGuard() || !isCancellationKnown(tableId, line.id)) return false;
    if (line.openMove && !(await finishOpenMoves(tableId))) return false;

    const known = seenLine(session, line);
    const seen = known && { ...known, lineDiscount: line.lineDiscount ?? null };
    const key = `${changeKey("discount", line, part ?? 0)}-${discount?.type ?? "none"}-${discount?.value ?? 0}`;
    // A whole line may take the same discount again later: only a part, which splits the line, has a lasting key at the
    // server.
    const press = part ? key : uuid();

    try {
      const done = await atBackendLine(session, line, line.quantity, {
        key,
        attempts: 2,
        write: ({ orderId, lineId }) =>
          setOrderItemDiscount(orderId, lineId, discount, press, { quantity: part, seen }),
        read: (before, order) => discountedLine(before, order, discount, part ?? before.quantity),
      });

      if (!done) {
        toast(tr("Article introuvable dans les commandes de la table : remise impossible."), "error");
        return false;
      }

      if (part) partLineId = done.answer;
      followDish(done.at.lineId, partLineId);
    } catch (error) {
      if (goOnFromColleague(tableId, line, error)) return false;
      reportError("tableItemActions:discount", error);
      toast(apiErrorMessage(error, tr("Remise refusée par le serveur.")), "error");
      return false;
    }
  }

  setItemLineDiscount(tableId, line.id, discount, part, partLineId);
  return true;
}
