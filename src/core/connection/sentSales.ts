import type { Order } from "@/core/orders/order";

type Listener = (localId: string, order: Order) => void;
const listeners: Listener[] = [];

/**
 * For what this device still has to do about a sale that it made while the server was away. The server gives it another
 * id and another number.
 */
export const onSaleSent = (listener: Listener): void => void listeners.push(listener);

export const tellSaleSent: Listener = (localId, order) => listeners.forEach((listener) => listener(localId, order));
