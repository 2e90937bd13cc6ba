import { useEffect, useMemo, useRef } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { sendDisplayUpsell } from "@/core/display/displayTransport";
import { getClient } from "@/core/http/client";
import type { Product } from "@/core/menu/menu";
import { authStore } from "@/core/session/authStore";
import { currentTime } from "@/core/time/clock";
import { type CartLine, isComboLine } from "@/pricing/cartLine";
import { catalogIndexes } from "@/pricing/catalogIndexes";
import { CartStore, onOtherCart } from "../cart/CartStore";
import { customerDisplayFlowStore } from "./customerDisplayFlowStore";
import { parseUpsellRules, pickUpsellOffer, type UpsellOffer, type UpsellRule } from "./upsell";

export const UPSELL_REFRESH_MS = 300_000;
export const UPSELL_OFFER_MS = 20_000;

export interface UpsellOffers {
  /** What the customer was offered last and has not answered. */
  readonly offer: UpsellOffer | undefined;
  dismiss: () => void;
}

/** No customer is asked the same twice, wherever the cashier has been meanwhile. */
const offeredRuleIds = new Set<string>();
onOtherCart(() => offeredRuleIds.clear());

/**
 * The offer that the customer sees, and its end. It leaves the screen after a while, but holds on: the customer may
 * have touched it just before and be choosing its options.
 */
class OfferOnShow implements UpsellOffers {
  offer: UpsellOffer | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  readonly show = (offer: UpsellOffer): void => {
    clearTimeout(this.timer);
    this.offer = offer;
    sendDisplayUpsell(offer);
    this.timer = setTimeout(() => sendDisplayUpsell(null), UPSELL_OFFER_MS);
  };

  readonly dismiss = (): void => {
    clearTimeout(this.timer);
    if (!this.offer) return;
    this.offer = undefined;
    sendDisplayUpsell(null);
  };
}

function addedLine(items: readonly CartLine[], previous: readonly CartLine[]): CartLine | undefined {
  const known = new Set(previous.map((line) => line.menuItemId));
  return items.findLast((line) => !known.has(line.menuItemId) && !isComboLine(line));
}

/** The restaurant's upsell rules, fresh as long as the register is shown. */
function useUpsellRules() {
  const restaurantId = useStore(authStore, (state) => state.user?.restaurantId);
  const rules = useRef<readonly UpsellRule[]>([]);
  useEffect(() => {
    rules.current = [];
    if (!restaurantId) return undefined;

    let isCurrent = true;

    const load = async () => {
      try {
        const { data } = await getClient().get<unknown>(`/api/menu/${restaurantId}/upsell`);
        if (isCurrent) rules.current = parseUpsellRules(data);
      } catch {
        // Suggestions are a bonus: the last rules stay.
      }
    };

    void load();
    const refresh = setInterval(() => void load(), UPSELL_REFRESH_MS);

    return () => {
      isCurrent = false;
      clearInterval(refresh);
    };
  }, [restaurantId]);
  return rules;
}

/** Suggests something on the customer's screen when a product is added. */
export function useUpsellOffers(itemsById: ReadonlyMap<string, Product>): UpsellOffers {
  const rules = useUpsellRules();
  const onShow = useMemo(() => new OfferOnShow(), []);
  const products = useRef(itemsById);
  useEffect(() => {
    products.current = itemsById;
  });

  useEffect(() => {
    const stopCart = CartStore.subscribe(({ items }, previous) => {
      if (items === previous.items) return;

      if (items.length === 0) {
        onShow.dismiss();
        return;
      }

      const line = addedLine(items, previous.items);
      const addedItem = line && products.current.get(line.menuItemId);
      if (!addedItem || !businessStore.getState().features.upsell || customerDisplayFlowStore.getState().step !== null)
        return;

      const cartMenuItemIds = new Set(items.map(({ menuItemId }) => menuItemId));
      const offer = pickUpsellOffer({
        rules: rules.current,
        addedItem,
        categoryIndex: catalogIndexes.getState().categoryIndex,
        itemsById: products.current,
        cartMenuItemIds,
        alreadyOfferedRuleIds: offeredRuleIds,
        now: currentTime(),
      });

      if (!offer) return;

      offeredRuleIds.add(offer.ruleId);
      onShow.show(offer);
    });
    const stopFlow = customerDisplayFlowStore.subscribe(({ step }) => {
      if (step !== null) onShow.dismiss();
    });

    return () => {
      stopCart();
      stopFlow();
      onShow.dismiss();
    };
  }, [onShow, rules]);

  return onShow;
}
