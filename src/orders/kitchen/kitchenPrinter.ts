import type { Order } from "@/core/orders/order";

/** An order as the kitchen printer takes it, with what only its ticket says. */
export type KitchenOrder = Pick<Order, "id" | "orderNumber" | "status" | "totalAmount" | "createdAt" | "items"> &
  Partial<Order> & {
    /** Printed in place of the order number. */
    kitchenTableName?: string;
    covers?: number;
    /** The ticket takes back what an earlier one asked for. */
    kitchenCancellation?: { reason: string };
    /** The ticket changes what an earlier one asked for. */
    kitchenModification?: boolean;
  };

/** What kitchen tickets need of the print service. */
export interface KitchenPrinter {
  /** False in a plain browser, which cannot reach a printer by itself. */
  supportsDirectPrinting: () => boolean;
  /** One job for each printer or zone that takes some of the order's lines. */
  planKitchenTickets: (order: KitchenOrder) => readonly unknown[];
  createPrintedCopySet: () => Set<string>;
  /** Prints what the set does not hold yet, and adds each printed copy to it. */
  printKitchenTickets: (order: KitchenOrder, printerPath: string | undefined, printed: Set<string>) => Promise<unknown>;
  retryPrint: <T>(action: () => Promise<T>, retries?: number) => Promise<T>;
}

let printer: KitchenPrinter | undefined;

/** The print service announces itself here: a till that cannot print never loads it. */
export const connectKitchenPrinter = (next: KitchenPrinter | undefined): void => {
  printer = next;
};

/** The printer, when this device can reach one by itself. */
export const getKitchenPrinter = (): KitchenPrinter | undefined => (printer?.supportsDirectPrinting() ? printer : undefined);
