import { Pencil } from "lucide-react";
import { useStore } from "zustand";
import type { Order } from "@/core/orders/order";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { tableStore } from "@/tables/store/tableStore";
import { POSButton } from "@/ui/kit";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { isEditedInRegister } from "./orderCapabilities";

/** Takes the order back to the register, where its lines can be changed. An order of an open table belongs to the table. */
export function EditOrderButton({ order, onClose }: { order: Order; onClose: () => void }) {
  const { can } = usePermissions();
  const isOnTable = useStore(tableStore, ({ sessions }) => Object.values(sessions).some((session) => session.backendOrderIds?.includes(order.id)));
  const mayEdit = order.paymentStatus !== "SUCCEEDED" || can("edit_order");
  if (isOnTable || !mayEdit || !isEditedInRegister(order)) return null;
  const edit = () => {
    editingOrderStore.getState().enterEditMode(order);
    window.location.hash = "#/manual";
    onClose();
  };
  return (
    <POSButton variant="secondary" onClick={edit} className="w-full">
      <Pencil aria-hidden size={18} />
      {tr("Modifier la commande")}
    </POSButton>
  );
}
