import { Pencil } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import type { Order } from "@/core/orders/order";
import { isInProgress, mayAct, type OrderEditMode, orderEditMode } from "@/core/orders/orderCapabilities";
import { balanceOf } from "@/core/orders/owedFor";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatMoney, tr } from "@/i18n";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { sessionOfOrder, tableStore } from "@/tables/store/tableStore";
import { POSButton } from "@/ui/kit";
import { type KeepPanel, useKeptPanel } from "../keepPanel";
import { AdjustOrderDialog } from "./AdjustOrderDialog";
import { EditOrderItemsDialog } from "./EditOrderItemsDialog";
import { SettleAdjustment } from "./SettleAdjustment";

interface ChangeProps {
  order: Order;
  keepPanel: KeepPanel | undefined;
  onClose: () => void;
}

/**
 * Changes an order where its lines can be changed: on its table while that is open, in the register as long as nothing
 * is paid, else here.
 */
export function EditOrderButton({ order, isBeingPaid, keepPanel, onClose }: ChangeProps & { isBeingPaid: boolean }) {
  const { can } = usePermissions();
  // It stays the same dialog when a colleague takes the money or hands the order over meanwhile: what was chosen in it
  // would be lost.
  const [openMode, setOpenMode] = useState<OrderEditMode>();
  useKeptPanel(keepPanel, openMode !== undefined);
  const tableId = useStore(tableStore, (state) => sessionOfOrder(order.id, state)?.tableId);
  const mode = orderEditMode(order);
  if (!openMode && (!isInProgress(order) || !mayAct(mode === "ADJUST_FINALIZED" ? "adjust" : "edit", order, can)))
    return null;

  const edit = () => {
    if (!tableId && mode !== "FULL_EDIT") {
      setOpenMode(mode);
      return;
    }

    if (!tableId) editingOrderStore.getState().enterEditMode(order);
    // Whoever comes back to the history finds this order there: the latest one would be paid in its place.
    if (window.location.hash.startsWith("#/history"))
      window.history.replaceState(window.history.state, "", `#${aboutOrder(order.id).link}`);
    window.location.hash = tableId ? `#/tables/${tableId}` : "#/manual";
    onClose();
  };

  const close = () => setOpenMode(undefined);

  const finish = () => {
    close();
    onClose();
  };

  const dialog = { order, onSaved: finish, onClose: close };

  return (
    <>
      <POSButton variant="secondary" disabled={isBeingPaid} onClick={edit} className="w-full shrink-0">
        <Pencil aria-hidden size={18} />
        {tr("Modifier la commande")}
      </POSButton>
      {openMode &&
        (openMode === "ITEMS_ONLY" ? <EditOrderItemsDialog {...dialog} /> : <AdjustOrderDialog {...dialog} />)}
    </>
  );
}

/** A paid order was changed and costs more: what is missing has not been collected yet. */
export function BalanceDue({ order, keepPanel, onClose }: ChangeProps) {
  const { can } = usePermissions();
  const [isOpen, setOpen] = useState(false);
  useKeptPanel(keepPanel, isOpen);
  const delta = balanceOf(order);
  // Whoever is taking it hears why it is not asked for any more.
  if (delta <= 0 && !isOpen) return null;

  const finish = () => {
    setOpen(false);
    onClose();
  };

  return (
    <section className="flex flex-col gap-3 rounded-md bg-warning-solid/15 p-3 text-warning">
      <p className="flex justify-between gap-3 font-semibold">
        <span>{tr("Solde à encaisser")}</span>
        <span className="tabular-nums">{formatMoney(delta)}</span>
      </p>
      {can("process_payment") && (
        <POSButton variant="action" onClick={() => setOpen(true)}>
          {tr("Encaisser le solde")}
        </POSButton>
      )}
      {isOpen && <SettleAdjustment adjustment={{ order, delta, deltaKind: "TO_COLLECT" }} onSettled={finish} />}
    </section>
  );
}
