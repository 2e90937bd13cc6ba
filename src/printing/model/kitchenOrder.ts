import type { Order } from "@/core/orders/order";
import type { DeviceSettings } from "@/settings/device/deviceSettings";

/** Who gets what in the kitchen. */
export type KitchenZones = Pick<DeviceSettings, "printerKitchen" | "kitchenPrinterRoutes" | "splitFormulaPrinting">;

/** An order as the kitchen printer takes it, with what only its ticket says. */
export type KitchenOrder = Pick<Order, "id" | "orderNumber" | "status" | "totalAmount" | "createdAt" | "items"> &
  Partial<Order> & {
    /** Printed in place of the order number. */
    kitchenTableName?: string;
    covers?: number | null;
    /** The ticket takes back what an earlier one asked for. */
    kitchenCancellation?: { reason: string };
    /** The ticket changes what an earlier one asked for. */
    kitchenModification?: boolean;
    /** The orders that such a ticket changes. */
    changedOrderIds?: readonly string[];
    /** An earlier paper of this ticket may have come out; `perhaps` where only another till would know. */
    isReprint?: boolean | "perhaps";
    /** The zone whose paper this is, on a printer that stands in for its own. */
    standsInFor?: string;
  };

/** Whether the ticket says what has changed of dishes that an earlier one asked for. */
export const isChangeTicket = ({ kitchenCancellation, kitchenModification }: KitchenOrder): boolean =>
  Boolean(kitchenCancellation || kitchenModification);
