import { foldText } from "@/core/lib/text";
import type { CustomerRef } from "@/customers/records";
import { tr } from "@/i18n";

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

export const NO_DELIVERY: Readonly<DeliveryDraft> = {
  zoneId: null,
  zoneFee: 0,
  address: "",
  addressComplement: "",
  postalCode: "",
  city: "",
  instructions: "",
  isManuallyEdited: false,
};

export const isDeliveryAddressSet = (draft: Pick<DeliveryDraft, "address">): boolean => draft.address.trim() !== "";

/**
 * Where the order goes, as the server looks it up: many towns have the same street. What the first field says already
 * is not said twice.
 */
export function wholeAddress({
  address,
  postalCode,
  city,
}: Pick<DeliveryDraft, "address" | "postalCode" | "city">): string {
  const street = address.trim();
  const isNew = (text: string) => text !== "" && !foldText(street).includes(foldText(text));
  const town = [postalCode.trim(), city.trim()].filter(isNew).join(" ");
  return [street, town].filter(Boolean).join(", ");
}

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
