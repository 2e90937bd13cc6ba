import { trainingGuard } from "@/core/training/trainingMode";
import { ordersStore } from "@/orders/ordersStore";
import type { TableLine } from "@/tables/store/tableData";

const calling = new Set<string>();

/**
 * Calls for a dish that the kitchen was told to wait with. Once: the line shows it only when the server has answered.
 */
export async function callKeptDish({ backendOrderId, backendLineId }: TableLine): Promise<void> {
  if (!backendOrderId || !backendLineId || calling.has(backendLineId) || trainingGuard()) return;
  calling.add(backendLineId);

  try {
    await ordersStore.getState().fireHeldItem(backendOrderId, backendLineId);
  } catch {
    // It has said why.
  } finally {
    calling.delete(backendLineId);
  }
}
