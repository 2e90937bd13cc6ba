import { useCallback, useEffect, useState } from "react";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { CartStore } from "../cart/CartStore";
import { servedCustomer } from "../cart/serving";
import { isDeliveryAddressSet } from "./deliveryDraft";

const isDelivering = () => serviceModeStore.getState().mode === "DELIVERY";

const customerWithAddress = () => {
  const customer = servedCustomer(CartStore.getState());
  return customer?.addressLine1 ? customer : null;
};

/** Whether nobody knows where to deliver. A customer's address does not fill a draft that was edited by hand. */
function isAddressWanted(): boolean {
  const { draft } = deliveryDraftStore.getState();
  const isFilledByCustomer = !draft.isManuallyEdited && customerWithAddress() !== null;
  return isDelivering() && !isDeliveryAddressSet(draft) && !isFilledByCustomer;
}

function prefill() {
  const customer = customerWithAddress();
  if (isDelivering() && customer) deliveryDraftStore.getState().prefillFromCustomer(customer);
}

/** The address dialog of a delivery. It opens by itself when the till turns to deliveries without an address. */
export function useDeliveryAddress() {
  const [isAddressOpen, setAddressOpen] = useState(isAddressWanted);
  useEffect(() => {
    prefill();

    return serviceModeStore.subscribe(({ mode }, previous) => {
      if (mode === previous.mode) return;

      // A sale that comes back turns the till to deliveries, and brings its address in the same moment.
      queueMicrotask(() => {
        prefill();
        setAddressOpen(isAddressWanted());
      });
    });
  }, []);
  const openAddress = useCallback(() => setAddressOpen(true), []);
  const closeAddress = useCallback(() => setAddressOpen(false), []);
  return { isAddressOpen, openAddress, closeAddress };
}
