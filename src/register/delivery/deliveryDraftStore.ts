import { createStore } from "zustand/vanilla";
import { onLogout } from "@/core/session/restaurantSession";

/** The address of the delivery order that the register is taking. */
export interface DeliveryDraft {
  zoneId: string | null;
  zoneFee: number;
  address: string;
  addressComplement: string;
  postalCode: string;
  city: string;
  instructions: string;
  /** Typed or picked by hand: a customer's record may no longer overwrite it. */
  isManuallyEdited: boolean;
  /** Where the order under edit was to be brought, and what that cost: this holds for as long as the address does. */
  agreed?: Pick<DeliveryDraft, "zoneId" | "zoneFee" | "address" | "postalCode" | "city">;
}

export interface CustomerAddress {
  addressLine1?: string | null;
  addressLine2?: string | null;
  postalCode?: string | null;
  city?: string | null;
}

/** The delivery fields of an existing order. */
export interface OrderDeliveryAddress {
  zoneId?: string | null;
  zoneFee?: number;
  address?: string | null;
  addressComplement?: string | null;
  postalCode?: string | null;
  city?: string | null;
  instructions?: string | null;
}

interface DeliveryDraftState {
  draft: DeliveryDraft;
  setField: <Field extends keyof DeliveryDraft>(field: Field, value: DeliveryDraft[Field]) => void;
  prefillFromCustomer: (customer: CustomerAddress | null | undefined) => void;
  loadFromOrderAddress: (address: OrderDeliveryAddress) => void;
  markManuallyEdited: () => void;
  reset: () => void;
}

const EMPTY: DeliveryDraft = {
  zoneId: null,
  zoneFee: 0,
  address: "",
  addressComplement: "",
  postalCode: "",
  city: "",
  instructions: "",
  isManuallyEdited: false,
};

export const deliveryDraftStore = createStore<DeliveryDraftState>()((set, get) => {
  const merge = (changes: Partial<DeliveryDraft>) => set({ draft: { ...get().draft, ...changes } });

  return {
    draft: EMPTY,
    setField: (field, value) => merge({ [field]: value }),
    prefillFromCustomer: (customer) => {
      if (get().draft.isManuallyEdited) return;
      const { addressLine1, addressLine2, postalCode, city } = customer?.addressLine1 ? customer : {};
      merge({
        address: addressLine1 ?? "",
        addressComplement: addressLine2 ?? "",
        postalCode: postalCode ?? "",
        city: city ?? "",
      });
    },
    loadFromOrderAddress: (order) => {
      const place = {
        zoneId: order.zoneId ?? null,
        zoneFee: order.zoneFee ?? 0,
        address: order.address ?? "",
        postalCode: order.postalCode ?? "",
        city: order.city ?? "",
      };

      set({
        draft: {
          ...place,
          addressComplement: order.addressComplement ?? "",
          instructions: order.instructions ?? "",
          isManuallyEdited: true,
          ...(order.zoneFee === undefined ? {} : { agreed: place }),
        },
      });
    },
    markManuallyEdited: () => merge({ isManuallyEdited: true }),
    reset: () => set({ draft: EMPTY }),
  };
});

onLogout(() => deliveryDraftStore.getState().reset());
