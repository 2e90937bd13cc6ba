import { createStore } from "zustand/vanilla";

export type CartPanelRequest = "discount" | "group";

interface CartPanelRequestState {
  pending: CartPanelRequest | null;
  request: (kind: CartPanelRequest) => void;
  clear: () => void;
}

/** Lets the payment dialog, which covers the cart panel, ask it to open one of its pickers. */
export const cartPanelRequestStore = createStore<CartPanelRequestState>()((set) => ({
  pending: null,
  request: (pending) => set({ pending }),
  clear: () => set({ pending: null }),
}));
