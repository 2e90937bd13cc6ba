import { MapPin } from "lucide-react";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";

/** Where an order goes, with what whoever brings it needs at the door. */
export function DeliveryAddress({ order }: { order: Order }) {
  const { serviceMode, customerId, customerName, customerPhone } = order;
  const town = [order.deliveryPostalCode, order.deliveryCity].filter(Boolean).join(" ");
  const place = [order.deliveryAddress, order.deliveryAddressComplement, town, order.deliveryInstructions].filter(
    (line) => line?.trim(),
  );

  if ((serviceMode && serviceMode !== "DELIVERY") || place.length === 0) return null;

  // A customer of the restaurant's own list is named beside it.
  const lines = customerId ? place : [customerName, ...place, customerPhone].filter(Boolean);

  return (
    <section
      aria-label={tr("Adresse de livraison")}
      className="flex items-start gap-3 rounded-md border border-border p-3 text-sm"
    >
      <MapPin aria-hidden size={18} className="shrink-0 text-muted" />
      <p className="min-w-0 flex-1 break-words whitespace-pre-line select-text">{lines.join("\n")}</p>
    </section>
  );
}
