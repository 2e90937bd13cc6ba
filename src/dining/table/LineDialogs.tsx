import { useState } from "react";
import { useStore } from "zustand";
import type { LineDiscount } from "@/core/orders/order";
import { tr } from "@/i18n";
import { stageLineCancel, stageLineOptions } from "@/kitchen/table/tableChanges";
import { LineDiscountModal } from "@/payments/discounts/LineDiscountModal";
import { catalogStore } from "@/register/catalog/catalogStore";
import { OptionsModal } from "@/register/options/OptionsModal";
import { orderedDish } from "@/register/options/soldPrice";
import { unpaidQuantity } from "@/tables/rules/lines";
import { transferTableLine } from "@/tables/server/moveLine";
import type { TableLine, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { withSettledLines } from "./actions/moveTable";
import type { LineRequest } from "./cart/TableLineRow";
import { type LineActionAnswer, LineActionDialog } from "./dialogs/LineActionDialog";
import { discountDishes, pricesWith } from "./discountDishes";
import { tableProduct } from "./useTableProducts";

export interface LineDialogsProps {
  request: LineRequest;
  session: TableSession;
  onClose: () => void;
}

/**
 * What is asked before one line of a table changes. It closes once the change is made, and stays when it is refused.
 */
export function LineDialogs({ request, session, onClose }: LineDialogsProps) {
  const { tableId } = session;
  const tables = useStore(tableStore, (state) => state.tables);
  const products = useStore(catalogStore, (state) => state.menuItemById);
  const [isBusy, setBusy] = useState(false);
  const line = session.items.find(({ id }) => id === request.lineId);
  if (!line || unpaidQuantity(line) <= 0) return null;

  const closeWhenDone = async (work: Promise<boolean>) => {
    setBusy(true);
    const isDone = await work;
    setBusy(false);
    if (isDone) onClose();
  };

  const confirmAction = (answer: LineActionAnswer) => {
    const { quantity, reason, toTable } = answer;

    if (request.kind === "cancel") {
      stageLineCancel(tableId, line, quantity, reason);
      onClose();
    } else if (toTable) {
      const { id: targetId, name } = toTable;
      const moving = withSettledLines(tableId, [{ item: line, quantity }], async (lines) => {
        for (const { item, quantity: units } of lines)
          if (!(await transferTableLine(tableId, item, units, targetId, name))) return false;
        return lines.length > 0;
      });

      void closeWhenDone(moving);
    }
  };

  switch (request.kind) {
    case "discount":
      return (
        <LineDiscountModal
          itemName={line.name}
          options={line.selectedOptions}
          note={line.note}
          unitPrice={line.originalPrice ?? line.price}
          quantity={unpaidQuantity(line)}
          current={line.lineDiscount ?? null}
          busy={isBusy}
          partial
          pricesWith={(discount, units) => pricesWith(session, line, discount, units)}
          onApply={(discount: LineDiscount | null, quantity = unpaidQuantity(line)) =>
            void closeWhenDone(discountDishes(tableId, [{ id: line.id, quantity }], discount, true))
          }
          onClose={onClose}
        />
      );
    case "options":
      return <LineOptions line={line} products={products} onClose={onClose} tableId={tableId} />;
    default:
      return (
        <LineActionDialog
          mode={request.kind}
          line={line}
          tables={tables.filter(({ id }) => id !== tableId)}
          busy={isBusy}
          onConfirm={confirmAction}
          onClose={onClose}
        />
      );
  }
}

function LineOptions({
  tableId,
  line,
  products,
  onClose,
}: {
  tableId: string;
  line: TableLine;
  products: ReturnType<typeof catalogStore.getState>["menuItemById"];
  onClose: () => void;
}) {
  const product = products.get(line.productId ?? line.menuItemId);
  if (!product) return null;

  return (
    <OptionsModal
      {...orderedDish(tableProduct(product), { ...line, price: line.originalPrice ?? line.price }, "DINE_IN")}
      initialSelectedOptions={line.pendingOptions?.selectedOptions ?? line.selectedOptions ?? []}
      confirmLabel={tr("Valider")}
      quantity={line.quantity}
      onConfirm={(options, unitPrice) => {
        stageLineOptions(tableId, line, options, unitPrice);
        onClose();
      }}
      onClose={onClose}
    />
  );
}
