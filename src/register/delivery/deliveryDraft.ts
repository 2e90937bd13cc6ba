import { tr } from "@/i18n";
import type { CustomerRef } from "@/customers/records";
import type { DeliveryDraft } from "@/register/delivery/deliveryDraftStore";

export const isDeliveryAddressSet = (draft: Pick<DeliveryDraft, "address">): boolean => draft.address.trim() !== "";

/** What keeps a delivery from being confirmed or paid. */
export const deliveryDraftError = (draft: Pick<DeliveryDraft, "address">): string | null =>
  isDeliveryAddressSet(draft) ? null : tr("L'adresse de livraison est requise");

const same = (a: string | null | undefined, b: string): boolean => (a ?? "").trim() === b.trim();

/** Whether the typed address tells the customer's record something new. */
export function shouldOfferAddressSave(
  draft: Pick<DeliveryDraft, "address" | "postalCode" | "city">,
  customer: CustomerRef | null,
): boolean {
  if (!customer || !isDeliveryAddressSet(draft)) return false;
  const { addressLine1, postalCode, city } = customer;

  return (
    !addressLine1 ||
    !same(addressLine1.toLowerCase(), draft.address.toLowerCase()) ||
    !same(postalCode, draft.postalCode) ||
    !same(city, draft.city)
  );
}
