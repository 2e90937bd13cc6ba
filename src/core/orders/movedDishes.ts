type Listener = (fromOrderId: string, toOrderId: string) => void;
const listeners: Listener[] = [];

/**
 * For what this device still has to do about dishes that go to another table: the server puts them into an order of
 * their own, and cancels the one that they leave empty.
 */
export const onDishesMoved = (listener: Listener): void => void listeners.push(listener);

export const tellDishesMoved: Listener = (from, to) => listeners.forEach((listener) => listener(from, to));
