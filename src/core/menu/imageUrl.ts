import { authStore } from "@/core/session/authStore";

/** The address at which a picture of the server's records can be loaded. */
export function resolveApiImageUrl(path: string | null | undefined): string | null {
  if (!path) return null;
  if (!path.startsWith("/") && !path.startsWith("uploads/")) return path;
  const server = authStore.getState().apiUrl.replace(/\/+$/, "");
  return `${server}/${path.replace(/^\/+/, "")}`;
}
