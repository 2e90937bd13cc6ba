import { tr } from "@/i18n";
import {
  KITCHEN_LAYOUT_DEFAULTS,
  type KitchenReceiptCustomization,
  RECEIPT_LAYOUT_DEFAULTS,
  type ReceiptCustomization,
} from "./layouts";

/** The layout of a till that never saved its own. Its closing message follows the language of the screens. */
export const DEFAULT_RECEIPT_CUSTOMIZATION: Readonly<ReceiptCustomization> = {
  ...RECEIPT_LAYOUT_DEFAULTS,
  get footerMessage() {
    return tr("Merci de votre visite !");
  },
};

export const DEFAULT_KITCHEN_TICKET_CUSTOMIZATION: Readonly<KitchenReceiptCustomization> = KITCHEN_LAYOUT_DEFAULTS;
