import { customerApiAdapter, customerNotify } from "@/customers/client/customerApiAdapter";
import { CustomerApiClientProvider } from "@/customers/client/customerApiClient";
import type { CustomerRef } from "@/customers/records";
import { fetchAddressSuggestions } from "./addressLookup";
import { CustomerSelect } from "./CustomerSelect";

export interface CustomerPickerProps {
  customer: CustomerRef | null;
  /** Called with nothing when the customer is removed. */
  onChange: (customer: CustomerRef | null) => void;
  size?: "default" | "compact";
  autoOpen?: boolean;
}

/** The customer chooser with the till's server, toasts and address suggestions. */
export function CustomerPicker(props: CustomerPickerProps) {
  return (
    <CustomerApiClientProvider
      client={customerApiAdapter}
      notify={customerNotify}
      suggestAddress={fetchAddressSuggestions}
    >
      <CustomerSelect {...props} />
    </CustomerApiClientProvider>
  );
}
