import { useEffect, useState } from "react";
import { customerApiAdapter } from "@/customers/client/customerApiAdapter";
import { listCustomerGroups } from "@/customers/customerService";
import type { CustomerGroup } from "@/customers/records";

const NONE: readonly CustomerGroup[] = [];

/** The restaurant's customer groups, loaded once when the screen is shown. Without an answer there are none. */
export function useCustomerGroups(): readonly CustomerGroup[] {
  const [groups, setGroups] = useState(NONE);
  useEffect(() => {
    let isGone = false;
    listCustomerGroups(customerApiAdapter)
      .then((loaded) => {
        if (!isGone) setGroups(loaded);
      })
      // Groups are a convenience of the counter: selling goes on without them.
      .catch(() => undefined);
    return () => {
      isGone = true;
    };
  }, []);
  return groups;
}
