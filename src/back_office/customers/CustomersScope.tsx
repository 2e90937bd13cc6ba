import type { ReactNode } from "react";
import { customerApiAdapter, customerNotify } from "@/customers/client/customerApiAdapter";
import { CustomerApiClientProvider } from "@/customers/client/customerApiClient";

/** The till's server and toasts for the customer screens inside it. */
export const CustomersScope = ({ children }: { children: ReactNode }) => (
  <CustomerApiClientProvider client={customerApiAdapter} notify={customerNotify}>
    {children}
  </CustomerApiClientProvider>
);
