import { createStore } from "zustand/vanilla";
import { isRecord } from "@/core/lib/json";
import { keptKey, storage } from "@/core/lib/storage";
import { windowRole } from "@/core/lib/windowRole";
import { ensureRestaurantSession, switchRestaurantSession } from "./restaurantSession";
import { normalizeApiUrl, resolveInitialApiUrl } from "./serverUrl";
import { forgetToken, isKeptToken, persistToken, TOKEN_KEY } from "./tokenVault";
import { type RestaurantInfo, storedUser, type User } from "./user";

const USER_KEY = keptKey("caisse_user");
const API_URL_KEY = keptKey("caisse_api_url");
const RESTAURANT_INFO_KEY = keptKey("caisse_restaurant_info");
const POS_ID_KEY = keptKey("caisse_pos_id");

export interface AuthState {
  token: string | null;
  user: User | null;
  /** The server's address; empty means the page's own origin. */
  apiUrl: string;
  restaurantInfo: RestaurantInfo | null;
  posId: string | null;
  /** Puts a renewed token in place of the session's. */
  setToken: (token: string) => void;
  /** Opens a session, or replaces the one in force. */
  setAuth: (token: string, user: User, apiUrl: string) => void;
  /**
   * Brings the signed-in account up to date from the server's answer to "who am I". Does nothing, and says so,
   * when somebody else has signed in since the question; the token stays the one in force.
   */
  refreshUser: (user: User) => boolean;
  logout: () => void;
  setRestaurantInfo: (info: RestaurantInfo) => void;
  setPosId: (id: string | null | undefined) => void;
  setApiUrl: (url: string) => void;
}

/** Nothing when it cannot be read: the server gives it again. */
export function storedInfo(): RestaurantInfo | null {
  const info = storage.getJson(RESTAURANT_INFO_KEY);
  return isRecord(info) ? (info as RestaurantInfo) : null;
}

/** The till's signed-in session. A session exists when `token` and `user` are both set: see `hasSession`. */
export const authStore = createStore<AuthState>()((set, get) => ({
  // The customer's screen knows the restaurant and has no session: a token renewed there would be lost to the till.
  token: windowRole === "display" ? null : storage.get(TOKEN_KEY),
  user: storedUser(),
  apiUrl: resolveInitialApiUrl(storage.get(API_URL_KEY)),
  restaurantInfo: storedInfo(),
  posId: storage.get(POS_ID_KEY),

  setToken: (token) => {
    const { user, apiUrl, token: former } = get();
    if (!user) return;
    // Beside a colleague's name, it would have their sales booked as this one's.
    if (isKeptToken(former)) persistToken(token, apiUrl, () => get().token === token);
    set({ token });
  },

  setAuth: (token, user, apiUrl) => {
    const current = get().user?.restaurantId ?? null;
    ensureRestaurantSession(user.restaurantId, current);
    storage.setJson(USER_KEY, user);
    storage.set(API_URL_KEY, apiUrl);
    // Last: the other windows hear of each write by itself, and look at the token whose it is.
    persistToken(token, apiUrl, () => get().token === token);
    set((state) => ({
      token,
      user,
      apiUrl,
      restaurantInfo: current === user.restaurantId ? state.restaurantInfo : null,
    }));
  },

  refreshUser: (user) => {
    const { token, user: current, apiUrl } = get();
    if (!token || current?.id !== user.id) return false;
    if (isKeptToken(token)) get().setAuth(token, user, apiUrl);
    else set({ user });
    return true;
  },

  logout: () => {
    forgetToken();
    storage.remove(USER_KEY);
    switchRestaurantSession(get().user?.restaurantId ?? null, null);
    set({ token: null, user: null, restaurantInfo: null });
  },

  setRestaurantInfo: (info) => {
    storage.setJson(RESTAURANT_INFO_KEY, info);
    set({ restaurantInfo: info });
  },

  setPosId: (id) => {
    if (id) storage.set(POS_ID_KEY, id);
    else storage.remove(POS_ID_KEY);
    set({ posId: id || null });
  },

  setApiUrl: (url) => {
    const apiUrl = normalizeApiUrl(url);
    storage.set(API_URL_KEY, apiUrl);
    set({ apiUrl });
  },
}));

export const hasSession = (state: Pick<AuthState, "token" | "user">): boolean =>
  state.token !== null && state.user !== null;

export const signedInRestaurant = (): string | undefined => authStore.getState().user?.restaurantId;
