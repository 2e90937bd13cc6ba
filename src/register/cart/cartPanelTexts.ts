import type { ServiceMode } from "@/core/orders/order";
import { tr } from "@/i18n";

/** Raised on the window by the catalogue's free item button; the cart panel answers with its dialog. */
export const FREE_ITEM_EVENT = "pos:open-free-item";

// French keys: they go through `tr` where they are shown.
export const CART_TITLE = "Panier";
export const EMPTY_CART_TEXT = "Panier vide";
export const FREE_ITEM_NAME_LABEL = "Nom de l'article";
export const KITCHEN_NOTE_PLACEHOLDER = "Note cuisine (allergies, cuisson...)";
export const TOTAL_LABEL = "Total";

export const SERVICE_MODE_LABELS: Readonly<Record<ServiceMode, string>> = {
  DINE_IN: "Sur place",
  TAKEAWAY: "À emporter",
  DELIVERY: "Livraison",
};

export const payButtonLabel = (isBusy: boolean, amount: string): string =>
  isBusy ? tr("Traitement...") : tr("Encaisser {{p0}}", { p0: amount });
