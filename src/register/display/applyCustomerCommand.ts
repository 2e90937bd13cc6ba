import type { CustomerDisplayCommand } from "@/core/display/displayCommands";
import { round2 } from "@/core/lib/money";
import type { Product } from "@/core/menu/menu";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { resolveOptionSelection } from "@/pricing/options";
import { CartStore } from "../cart/CartStore";
import { isProductAvailableNow } from "../catalog/catalogHelpers";
import { checkoutStore } from "../checkout/checkoutStore";
import { customerDisplayFlowStore } from "./customerDisplayFlowStore";
import type { UpsellOffer } from "./upsell";

interface CommandContext {
  /** What the register sells, at its prices of the moment. */
  itemsById: ReadonlyMap<string, Product>;
  /** The customer may order on their screen. */
  interactive: boolean;
  /** The offer that the customer saw when they answered. */
  upsellOffer: UpsellOffer | undefined;
}

/** The customer adds to their own lines; taking away is the cashier's. */
function raiseQuantity(cartId: string, quantity: number): boolean {
  const { items, updateQuantity, addItem } = CartStore.getState();
  const line = items.find((candidate) => candidate.cartId === cartId);
  if (line?.addedBy !== "customer" || quantity <= line.quantity) return false;

  // What the house has offered them is one.
  if (line.lineDiscount) addItem({ ...line, price: round2(line.price - (line.tierDelta ?? 0)) });
  else updateQuantity(cartId, quantity);
  return true;
}

/** Does what the customer asked for on their screen, as far as they may. True when the cart changed. */
export function applyCustomerCommand(
  command: CustomerDisplayCommand,
  { itemsById, interactive, upsellOffer }: CommandContext,
): boolean {
  // What is being paid must not grow under the cashier's hands.
  if (
    command.type === "upsell-dismiss" ||
    customerDisplayFlowStore.getState().step !== null ||
    checkoutStore.getState().isProcessing
  )
    return false;
  if (command.type === "set-quantity") return interactive && raiseQuantity(command.cartId, command.quantity);

  const isSuggestion =
    command.upsell === true && upsellOffer?.products.some(({ id }) => id === command.menuItemId) === true;
  const product = interactive || isSuggestion ? itemsById.get(command.menuItemId) : undefined;
  const resolved = product && resolveOptionSelection(product, command.options);
  if (!resolved || !isProductAvailableNow(product)) return false;

  const { selectedOptions, price } = resolved;
  CartStore.getState().addItem({
    menuItemId: product.id,
    name: product.name,
    price,
    image: product.image,
    selectedOptions,
    addedBy: "customer",
  });
  const text = isSuggestion
    ? tr("Écran client : le client a accepté la suggestion {{p0}}", { p0: product.name })
    : tr("Écran client : {{p0}} ajouté par le client", { p0: product.name });

  notifStore.getState().addNotif(text, "info");
  return true;
}
