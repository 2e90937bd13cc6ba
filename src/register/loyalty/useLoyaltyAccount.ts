import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { customerApiAdapter } from "@/customers/client/customerApiAdapter";
import { lookupLoyaltyAccount, type LoyaltyAccount } from "@/customers/loyaltyService";

interface Lookup {
  phone: string;
  account: LoyaltyAccount | null;
  isLoading: boolean;
  hasFailed: boolean;
}

/**
 * The loyalty account of a phone number. Looked up again when a use is set or removed; until that answer comes the
 * account stays, but never that of another number.
 */
export function useLoyaltyAccount(phone: string, hasUse: boolean): Omit<Lookup, "phone"> {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);
  const [lookup, setLookup] = useState<Lookup | null>(null);

  useEffect(() => {
    if (!phone || !restaurantId) return;

    let isOutdated = false;

    const update = (changes: Partial<Lookup>) => {
      if (isOutdated) return;
      setLookup((last) => ({
        phone,
        account: last?.phone === phone ? last.account : null,
        isLoading: false,
        hasFailed: false,
        ...changes,
      }));
    };

    const search = async () => {
      update({ isLoading: true });

      try {
        update({ account: await lookupLoyaltyAccount(customerApiAdapter, restaurantId, phone) });
      } catch {
        update({ hasFailed: true });
      }
    };

    void search();

    return () => {
      isOutdated = true;
    };
  }, [phone, restaurantId, hasUse]);

  if (!phone || !restaurantId) return { account: null, isLoading: false, hasFailed: false };
  return lookup?.phone === phone ? lookup : { account: null, isLoading: true, hasFailed: false };
}
