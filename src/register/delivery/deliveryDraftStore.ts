import { createStore } from "zustand/vanilla";
import { CartStore } from "../cart/CartStore";
import { servedCart } from "../cart/serving";
import { type DeliveryDraft, NO_DELIVERY } from "./deliveryDraft";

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

const draftNow = (): DeliveryDraft => servedCart(CartStore.getState()).delivery;

/** Where the order of whoever is served goes. The cart keeps it, and takes it along. */
export const deliveryDraftStore = createStore<DeliveryDraftState>()((_set, get) => {
  const put = (draft: DeliveryDraft) => CartStore.getState().setDelivery(draft);
  const merge = (changes: Partial<DeliveryDraft>) => put({ ...get().draft, ...changes });

  return {
    draft: draftNow(),
    setField: (field, value) => void (get().draft[field] !== value && merge({ [field]: value })),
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

      put({
        ...place,
        addressComplement: order.addressComplement ?? "",
        instructions: order.instructions ?? "",
        isManuallyEdited: true,
        ...(order.zoneFee === undefined ? {} : { agreed: place }),
      });
    },
    markManuallyEdited: () => get().setField("isManuallyEdited", true),
    reset: () => put(NO_DELIVERY),
  };
});

CartStore.subscribe(() => {
  const draft = draftNow();
  if (draft !== deliveryDraftStore.getState().draft) deliveryDraftStore.setState({ draft });
});
