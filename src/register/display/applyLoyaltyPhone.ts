import { formatPhone, samePhoneFr } from "@/core/lib/phone";
import { customerApiAdapter } from "@/customers/client/customerApiAdapter";
import { searchCustomers } from "@/customers/customerService";
import type { CustomerRef } from "@/customers/records";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { CartStore } from "../cart/CartStore";
import { checkoutStore } from "../checkout/checkoutStore";

/**
 * The loyalty account is looked up by the phone alone. A customer whom the cashier chose, and who had none yet, keeps
 * the order with it: their discount, and what they still owe.
 */
function customerWith(phone: string): CustomerRef {
  const { customer } = CartStore.getState();
  return customer?.id && !customer.phone?.trim() ? { ...customer, phone } : { id: "", name: formatPhone(phone), phone };
}

async function findCustomer(phone: string): Promise<CustomerRef | null> {
  try {
    const found = (await searchCustomers(customerApiAdapter, phone)).find((customer) =>
      samePhoneFr(customer.phone, phone),
    );

    if (!found) return null;
    const { id, name, email, customerGroupId } = found;
    return { id, name, phone: found.phone || phone, ...(email ? { email } : {}), customerGroupId };
  } catch {
    // The sale goes on: the phone alone is enough for the points.
    return null;
  }
}

/** Whose cart it is now. */
const cartOwner = () => {
  const { id, customer } = CartStore.getState();
  return [id, customer, editingOrderStore.getState().editingOrder] as const;
};

/** Makes the customer with that phone the cart's. An answer that comes when the cart is somebody else's is dropped. */
export async function applyLoyaltyPhone(phone: string): Promise<void> {
  // The payment does not wait for the search: by the number alone the customer has their points.
  CartStore.getState().setCustomer(customerWith(phone));
  const asked = cartOwner();
  const customer = await findCustomer(phone);
  // A sale under way was written down without the customer, who would stay behind for the next one.
  if (!customer || checkoutStore.getState().isProcessing) return;

  if (cartOwner().every((part, index) => part === asked[index])) CartStore.getState().setCustomer(customer);
}
