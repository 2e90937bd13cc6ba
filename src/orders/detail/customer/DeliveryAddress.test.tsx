/*
 * Checks which lines the delivery address shows for a guest, for a linked customer with blank or
 * null fields, and for a takeaway order.
 */
import { render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { Order } from "@/core/orders/order";
import { DeliveryAddress } from "./DeliveryAddress";

const order = {
  serviceMode: "DELIVERY",
  deliveryAddress: "4 rue Mercière",
  deliveryAddressComplement: "3e étage",
  deliveryPostalCode: "69002",
  deliveryCity: "Lyon",
  deliveryInstructions: "Code 12B4",
  customerName: "Inès",
  customerPhone: "0611223344",
} as Order;

it.each<[string, Partial<Order>, string | undefined]>([
  ["a guest", {}, "Inès|4 rue Mercière|3e étage|69002 Lyon|Code 12B4|0611223344"],
  [
    "a customer, who stands beside it",
    { customerId: "c", deliveryAddressComplement: " ", deliveryInstructions: null },
    "4 rue Mercière|69002 Lyon",
  ],
  ["who fetches it after all", { serviceMode: "TAKEAWAY" }, undefined],
])("says where to bring an order: %s", (_who, changes, wanted) => {
  const { unmount } = render(<DeliveryAddress order={{ ...order, ...changes }} />);
  // Line breaks become bars so that the lines and their order compare as one string. queryByRole
  // gives null when nothing is rendered, which ends up as the expected undefined.
  expect(screen.queryByRole("region")?.textContent.replaceAll("\n", "|")).toBe(wanted);
  unmount();
});
