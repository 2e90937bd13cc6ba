import { createContext, type ReactNode, useContext } from "react";
import { type MutationOptions, sendOrQueueMutation as sendOrQueue } from "@/core/adminQueue/adminMutations";
import type { MutationMethod } from "@/core/adminQueue/adminOfflineDb";
import type { MutationClient } from "@/core/adminQueue/photos";

interface RequestOptions {
  params?: object;
  headers?: object;
  signal?: AbortSignal;
  [option: string]: unknown;
}

/** The way to the server that the menu administration is given: it knows nothing of the session behind it. */
export interface MenuApiClient extends MutationClient {
  get: <T = unknown>(path: string, config?: RequestOptions) => Promise<{ data: T }>;
  /** The server's address, for the photos it serves. */
  getBaseUrl: () => string;
}

const ClientContext = createContext<MenuApiClient | null>(null);

export const MenuApiClientProvider = ({ client, children }: { client: MenuApiClient; children: ReactNode }) => <ClientContext.Provider value={client}>{children}</ClientContext.Provider>;

export function useMenuApiClient(): MenuApiClient {
  const client = useContext(ClientContext);
  if (!client) throw new Error("useMenuApiClient() must be used within a <MenuApiClientProvider>");
  return client;
}

/** Sends a write of the menu administration, or writes it down for when the server is back. */
export const sendOrQueueMutation = <T,>(client: MenuApiClient, method: MutationMethod, path: string, data?: unknown, optimistic?: T, options?: MutationOptions): Promise<T> =>
  sendOrQueue(client, method, path, data, optimistic as T, options);
