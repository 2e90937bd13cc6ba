/*
 * Supplies the switches and choices that the printing forms offer, and the patch for the kitchen's
 * text size. The lists are functions and not constants, so tr runs on each call and not once when
 * the module loads. A form walks through a list in its order and uses the field of an entry both
 * to read the layout and to patch it.
 */
import { tr } from "@/i18n";
import type { AutoPrintMode } from "@/settings/device/deviceSettings";
import type { KitchenReceiptCustomization, KitchenTextSize, ReceiptCustomization } from "@/settings/receipts/layouts";
import type { Choice } from "@/ui/settings";

/**
 * Maps each field to its own name if it is a boolean and to never if not, then reads out all the
 * values, where never drops away. A layout { showLogo: boolean; textSize: string } gives just
 * "showLogo".
 */
type Switches<Layout> = { [Field in keyof Layout]: Layout[Field] extends boolean ? Field : never }[keyof Layout];

interface LayoutOption<Layout> {
  /**
   * Being limited to the layout's boolean fields, a misspelt or non-boolean name does not compile.
   */
  field: Switches<Layout>;
  label: string;
}

/** What a customer's receipt may show beyond what it must. */
export const receiptDisplayOptions = (): ReadonlyArray<LayoutOption<ReceiptCustomization>> => [
  { field: "showAddress", label: tr("Afficher l'adresse") },
  { field: "showPhone", label: tr("Afficher le telephone") },
  { field: "showSiret", label: tr("Afficher le SIRET") },
  { field: "showTvaNumber", label: tr("Afficher le numero de TVA") },
  { field: "showFiscalNumber", label: tr("Afficher le numero fiscal") },
  { field: "showVatBreakdown", label: tr("Afficher le detail de la TVA") },
  { field: "showItemOptions", label: tr("Afficher les options des articles") },
  { field: "showItemNotes", label: tr("Afficher les notes des articles") },
  { field: "showItemUnitHT", label: tr("Prix HT par article") },
  { field: "showCovers", label: tr("Nombre de couverts (tables)") },
];

/**
 * Some names, such as showItemNotes and showCovers, are also in the receipt's list. They belong to
 * another layout here, so the two are switched independently.
 */
export const kitchenReceiptOptions = (): ReadonlyArray<LayoutOption<KitchenReceiptCustomization>> => [
  { field: "showTableNumber", label: tr("Numéro de table") },
  { field: "showOrderNumber", label: tr("Numéro de commande") },
  { field: "showOptions", label: tr("Options visibles") },
  { field: "showItemNotes", label: tr("Notes des articles") },
  { field: "showKitchenNote", label: tr("Note générale de la commande") },
  { field: "showOrigin", label: tr("Origine commande") },
  { field: "showRouteDateTime", label: tr("Route / date / heure") },
  { field: "showFooterLineCount", label: tr('Ligne "Sans prix"') },
  { field: "showCovers", label: tr("Nombre de couverts (tables)") },
];

/** Both forms of the size: printers of old builds read the older one. */
export const kitchenTextSizePatch = (
  textSize: KitchenTextSize,
): Pick<KitchenReceiptCustomization, "textSize" | "largeText"> => ({ textSize, largeText: textSize !== "normal" });

/** Which receipt comes out by itself after a payment. */
export const receiptModes = (): ReadonlyArray<Choice<AutoPrintMode>> => [
  { value: "detailed", label: tr("Ticket détaillé") },
  { value: "simplified", label: tr("Ticket résumé") },
  { value: "both", label: tr("Les deux") },
  { value: "none", label: tr("Rien") },
];
