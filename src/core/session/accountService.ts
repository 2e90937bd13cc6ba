import { knowsAdditions, noteAdditions } from "@/core/http/additions";
import { Client } from "@/core/http/call";
import { getClient } from "@/core/http/client";
import { serverTransport } from "@/core/http/transport";
import type { Edit } from "@/core/lib/edits";
import { authStore } from "./authStore";
import { getDeviceId } from "./device";
import { sameRestaurant } from "./sameRestaurant";
import { type LoginResponse, parseLoginResponse, parseUser, type RestaurantInfo, type User } from "./user";

/**
 * Sign-in speaks to a server that may not be the session's, so it takes nothing from the shared client, and says
 * nothing that only our back end knows. `knowsOurs` is for whoever speaks to the session's server all the same.
 */
export const plainClient = (knowsOurs?: () => Promise<boolean>) => new Client("", serverTransport(), {}, knowsOurs);

export async function loginWithPassword(apiUrl: string, email: string, password: string): Promise<LoginResponse> {
  const { data } = await plainClient().post<unknown>(`${apiUrl}/api/auth/login`, {
    email,
    password,
    clientApp: "caisse-app",
    deviceId: getDeviceId(),
  });
  const session = parseLoginResponse(data);
  noteAdditions(apiUrl, session);
  return session;
}

/** The server's own sentence, which is the same whether it knows the address or not. */
export async function requestPasswordReset(apiUrl: string, email: string): Promise<string> {
  const { data } = await plainClient().post<{ message: string }>(`${apiUrl}/api/auth/forgot-password`, { email });
  return data.message;
}

/** Who the session's token belongs to. Hand the answer to `refreshUser` of the session store. */
export async function fetchCurrentUser(): Promise<User> {
  const { data } = await getClient().get<{ user: unknown }>("/api/auth/me");
  return parseUser(data.user);
}

const RESTAURANT_INFO_PATH = "/api/admin/settings/restaurant-info";

export async function fetchRestaurantInfo(): Promise<RestaurantInfo> {
  const { data } = await getClient().get<{ restaurantInfo: RestaurantInfo }>(RESTAURANT_INFO_PATH);
  return data.restaurantInfo;
}

/** Brings what receipts say of the restaurant up to date, unless somebody signed in elsewhere meanwhile. */
export async function refreshRestaurantInfo(): Promise<void> {
  const isHere = sameRestaurant();
  const before = authStore.getState().restaurantInfo;
  const info = await fetchRestaurantInfo();
  // What was announced since the question is newer than the answer.
  if (isHere() && authStore.getState().restaurantInfo === before) authStore.getState().setRestaurantInfo(info);
}

/** Signing out ends the session on the server too: whoever has copied its token can do nothing with it. */
export function endSessionsAtLogout(): () => void {
  return authStore.subscribe(({ token }, before) => {
    if (token || !before.token || !knowsAdditions(before)) return;
    const headers = { Authorization: `Bearer ${before.token}` };
    // Without the server there is nobody to tell.
    plainClient()
      .post(`${before.apiUrl}/api/auth/logout`, undefined, { headers })
      .catch(() => undefined);
  });
}

export async function updateRestaurantInfo(info: Edit<RestaurantInfo>): Promise<RestaurantInfo> {
  const { data } = await getClient().put<{ restaurantInfo: RestaurantInfo }>(RESTAURANT_INFO_PATH, info);
  return data.restaurantInfo;
}
