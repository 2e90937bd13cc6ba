import { asList, isRecord } from "@/core/lib/json";
import type { CustomerDisplayAction, OptionRef } from "./displayMessages";

/** What a customer may do to the cart from the second screen. */
export type CustomerDisplayCommand = Extract<
  CustomerDisplayAction,
  { type: "add-item" | "set-quantity" | "upsell-dismiss" }
>;

const MAX_OPTIONS = 50;
/** How many of one thing the customer may take. */
export const MAX_CUSTOMER_QUANTITY = 20;

const isOptionRefLike = (value: unknown): value is { id: string; removed?: unknown } =>
  isRecord(value) && typeof value.id === "string";

/** Reads a message of the customer's screen; anything that is not a cart command gives nothing. */
export function parseCustomerDisplayCommand(value: unknown): CustomerDisplayCommand | undefined {
  if (!isRecord(value)) return undefined;
  if (value.type === "upsell-dismiss") return { type: "upsell-dismiss" };

  if (value.type === "add-item" && typeof value.menuItemId === "string" && value.menuItemId !== "") {
    const options = asList(value.options)
      .filter(isOptionRefLike)
      .slice(0, MAX_OPTIONS)
      .map(({ id, removed }): OptionRef => (removed === true ? { id, removed } : { id }));

    return {
      type: "add-item",
      menuItemId: value.menuItemId,
      options,
      ...(value.upsell === true ? { upsell: true } : {}),
    };
  }

  if (value.type === "set-quantity" && typeof value.cartId === "string" && Number.isInteger(value.quantity)) {
    return {
      type: "set-quantity",
      cartId: value.cartId,
      quantity: Math.min(MAX_CUSTOMER_QUANTITY, Math.max(0, value.quantity as number)),
    };
  }

  return undefined;
}
