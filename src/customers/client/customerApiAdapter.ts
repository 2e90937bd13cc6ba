import { getClient } from "@/core/http/client";
import { bookOnce } from "@/core/http/writeOnce";
import { notifStore } from "@/core/notify/notifStore";
import type { CustomerApiClient, CustomerNotify } from "./customerApiClient";

/**
 * The customer screens' way to the till's server. The client is taken at each call: the address or the session may have
 * changed.
 */
export const customerApiAdapter: CustomerApiClient = {
  get: (path, options) => getClient().get(path, options),
  post: async (path, body, { once, plan, ...options } = {}) =>
    once ? { data: await bookOnce(path, body, once, plan) } : getClient().post(path, body, options),
  put: (path, body, options) => getClient().put(path, body, options),
  patch: (path, body, options) => getClient().patch(path, body, options),
  delete: (path, options) => getClient().delete(path, options),
};

export const customerNotify: CustomerNotify = (message, kind = "info") => notifStore.getState().addNotif(message, kind);
