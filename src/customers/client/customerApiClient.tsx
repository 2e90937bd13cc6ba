import { createContext, type ReactNode, useContext, useMemo } from "react";
import type { OurHeaders } from "@/core/http/call";
import type { MoneyEntry, WritePlan } from "@/core/http/writeOnce";
import type { NotifKind } from "@/core/notify/notif";

export interface CustomerRequestOptions {
  /** Query fields; one without a value is not sent. */
  params?: Record<string, unknown>;
  responseType?: "blob";
  /** In milliseconds, for what the server does in many small steps; 0 waits as long as it takes. */
  timeout?: number;
  headers?: { ours?: OurHeaders };
  /** For a POST that adds to what is there: made again after a lost answer, it is still done once. */
  once?: MoneyEntry;
  /** How it is found at a server that would do it twice. */
  plan?: WritePlan<string[]>;
}

export interface CustomerAnswer {
  data: unknown;
}

/** The server as the customer screens see it. A refusal fails with `response.status` and `response.data`. */
export interface CustomerApiClient {
  get: (path: string, options?: CustomerRequestOptions) => Promise<CustomerAnswer>;
  post: (path: string, body?: unknown, options?: CustomerRequestOptions) => Promise<CustomerAnswer>;
  put: (path: string, body?: unknown, options?: CustomerRequestOptions) => Promise<CustomerAnswer>;
  patch: (path: string, body?: unknown, options?: CustomerRequestOptions) => Promise<CustomerAnswer>;
  delete: (path: string, options?: CustomerRequestOptions) => Promise<CustomerAnswer>;
}

export type CustomerNotify = (message: string, kind?: NotifKind) => void;

export interface AddressSuggestion {
  /** The whole address. */
  label: string;
  street?: string;
  postalCode?: string;
  city?: string;
}

/** Never fails: an address that cannot be looked up has no suggestions. */
export type SuggestAddress = (text: string) => Promise<AddressSuggestion[]>;

interface CustomerServices {
  client: CustomerApiClient;
  notify: CustomerNotify;
  suggestAddress?: SuggestAddress;
}

export interface CustomerApiClientProviderProps extends CustomerServices {
  children: ReactNode;
}

const Services = createContext<CustomerServices | null>(null);

/** Gives the customer screens inside it their server, their toasts and, at the till, address suggestions. */
export function CustomerApiClientProvider({
  client,
  notify,
  suggestAddress,
  children,
}: CustomerApiClientProviderProps) {
  const services = useMemo(
    () => ({ client, notify, ...(suggestAddress ? { suggestAddress } : {}) }),
    [client, notify, suggestAddress],
  );

  return <Services value={services}>{children}</Services>;
}

function useServices(): CustomerServices {
  const services = useContext(Services);
  if (!services)
    throw new Error("useCustomerApiClient()/useCustomerNotify() must be used within a <CustomerApiClientProvider>");
  return services;
}

export const useCustomerApiClient = (): CustomerApiClient => useServices().client;
export const useCustomerNotify = (): CustomerNotify => useServices().notify;
export const useSuggestAddress = (): SuggestAddress | undefined => useServices().suggestAddress;
