import { vi } from "vitest";
import { type BackEnd, PASSWORD } from "./backEnd";

/** A window of the till: modules of its own, over the storage that all windows of a browser share. */
export async function openWindow() {
  vi.resetModules();
  const listening = vi.spyOn(globalThis, "addEventListener");
  const { ConnectionStore } = await import("@/core/connection/connectionStore");
  const { authStore } = await import("@/core/session/authStore");
  const { startNetworkRecovery } = await import("@/core/connection/networkRecovery");
  const adminMutations = await import("@/core/adminQueue/adminMutations");
  const { keptMutationsStore } = await import("@/core/adminQueue/keptMutations");
  const { retryKeptMutations } = await import("@/core/adminQueue/adminReplay");
  const { notifStore } = await import("@/core/notify/notifStore");
  const { fetchCurrentUser, loginWithPassword } = await import("@/core/session/accountService");
  const { setPaymentProbe } = await import("@/core/http/client");
  const { leaveSharedStorage } = await import("@/core/lib/storage");
  const listeners = listening.mock.calls.map(([type, listener]) => [type, listener as (event: Event) => void] as const);
  listening.mockRestore();
  let stopRecovery: (() => void) | undefined;

  return {
    connection: ConnectionStore,
    auth: authStore,
    admin: { ...adminMutations, kept: keptMutationsStore, retryKept: retryKeptMutations },
    ask: fetchCurrentUser,
    setPaymentProbe,
    toasts: () => notifStore.getState().notifs.map(({ message }) => message),
    signIn: async (email: string) => {
      const { token, user } = await loginWithPassword("", email, PASSWORD);
      authStore.getState().setAuth(token, user, "");
    },
    /** What the signed-in till runs all the time. */
    watchServer: () => {
      stopRecovery = startNetworkRecovery();
    },
    /** As when the page is closed or reloaded in the middle of anything: from now on it reaches nobody. */
    close: () => {
      stopRecovery?.();

      for (const [type, listener] of listeners) {
        if (type === "pagehide") listener(new Event(type));
        globalThis.removeEventListener(type, listener);
      }

      leaveSharedStorage();
      authStore.setState({ apiUrl: "http://127.0.0.1:9" });
    },
  };
}

export type TillWindow = Awaited<ReturnType<typeof openWindow>>;

/** One sale of one free-price item, named so that it is found again. */
export const saleOf = (restaurantId: string, name: string) => ({
  restaurantId,
  items: [{ menuItemId: `custom-${name}`, name, price: 4.5, quantity: 1 }],
});

export const ordersOf = async (backEnd: BackEnd, restaurantId: string) => {
  const { kinds } = await import("../../../server/model");
  return kinds(backEnd.context.store).orders.list(restaurantId);
};
