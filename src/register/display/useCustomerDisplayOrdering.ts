import { useEffect, useMemo, useRef } from "react";
import { useStore } from "zustand";
import { parseCustomerDisplayCommand } from "@/core/display/displayCommands";
import {
  onDisplayAction,
  onDisplaySyncRequest,
  sendDisplayCatalog,
  setDisplayMode,
} from "@/core/display/displayTransport";
import type { MenuCategory } from "@/core/menu/menu";
import { onLogout } from "@/core/session/restaurantSession";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { availableTopCategories, flattenCatalogItems } from "../catalog/catalogHelpers";
import { applyCustomerCommand } from "./applyCustomerCommand";
import { useUpsellOffers } from "./useUpsellOffers";

let stopListening = () => {};
onLogout(() => stopListening());

/**
 * Lets the customer order on their screen, and suggests products there. `categories` are at the prices of the moment.
 */
export function useCustomerDisplayOrdering(categories: readonly MenuCategory[]): void {
  const interactive = useStore(deviceSettingsStore, (state) => state.customerDisplayMode === "interactive");
  const itemsById = useMemo(
    () => new Map(flattenCatalogItems(categories).map((item) => [item.id, item])),
    [categories],
  );
  const offers = useUpsellOffers(itemsById);

  // Beside the register nobody follows what the customer may order: the screen then shows the cart, and no menu.
  useEffect(() => {
    setDisplayMode(interactive ? "interactive" : "display");
    return () => setDisplayMode("display");
  }, [interactive]);

  useEffect(() => {
    if (!interactive) return undefined;
    const send = () =>
      sendDisplayCatalog(availableTopCategories(categories).map(({ id, name, items }) => ({ id, name, items })));

    send();
    return onDisplaySyncRequest(send);
  }, [interactive, categories]);

  const latest = useRef({ interactive, itemsById });
  useEffect(() => {
    latest.current = { interactive, itemsById };
  });
  // Not only while this page is open: a customer who was choosing their options when the cashier left it goes on.
  useEffect(() => {
    stopListening();
    stopListening = onDisplayAction((message) => {
      const command = parseCustomerDisplayCommand(message);
      if (!command) return;

      const upsellOffer = offers.offer;
      if (command.type === "upsell-dismiss" || (command.type === "add-item" && command.upsell)) offers.dismiss();
      applyCustomerCommand(command, { ...latest.current, upsellOffer });
    });
  }, [offers]);
}
