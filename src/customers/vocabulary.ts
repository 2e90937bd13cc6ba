import { Gift, type LucideIcon, Stamp, Wallet } from "lucide-react";
import { customerTranslate } from "./i18n";
import type { LoyaltyMode, LoyaltyTransactionType, LoyaltyUnit } from "./loyaltyService";
import type { AcquisitionSource } from "./records";

/** The theme colour that says what a movement did to the balance. */
export type LoyaltyTone = "action" | "warning" | "error" | "info" | "muted";

interface TransactionKind {
  tone: LoyaltyTone;
  label: (unit: LoyaltyUnit) => string;
}

/** Labels are asked for when they are shown: the language may have changed. */
export const LOYALTY_TRANSACTION_TYPES: Readonly<Record<LoyaltyTransactionType, TransactionKind>> = {
  EARN: { tone: "action", label: () => customerTranslate("Gain") },
  REDEEM: { tone: "warning", label: () => customerTranslate("Utilisation") },
  REDEEM_REFUND: {
    tone: "action",
    label: (unit) => (unit === "stamps" ? customerTranslate("Tampons rendus") : customerTranslate("Points rendus")),
  },
  EARN_REVERSAL: { tone: "error", label: () => customerTranslate("Gain annulé") },
  ADJUST: { tone: "info", label: () => customerTranslate("Ajustement manuel") },
  EXPIRE: { tone: "error", label: () => customerTranslate("Expiration") },
};

const kindOf = (type: string): TransactionKind | undefined =>
  Object.hasOwn(LOYALTY_TRANSACTION_TYPES, type)
    ? LOYALTY_TRANSACTION_TYPES[type as LoyaltyTransactionType]
    : undefined;

export const loyaltyTransactionLabel = (type: string, unit: LoyaltyUnit = "points"): string =>
  kindOf(type)?.label(unit) ?? type;
export const loyaltyTransactionTone = (type: string): LoyaltyTone => kindOf(type)?.tone ?? "muted";

const online = () => customerTranslate("Brivon (en ligne)");
const byOrder = () => customerTranslate("Commande");
const imported = () => customerTranslate("Importé");

/** What a customers list can be narrowed to. */
export const ACQUISITION_SOURCE_FILTERS: ReadonlyArray<{ id: "all" | AcquisitionSource; label: () => string }> = [
  { id: "all", label: () => customerTranslate("Toutes les origines") },
  { id: "ONLINE", label: online },
  { id: "MANUAL", label: () => customerTranslate("Saisis à la main") },
  { id: "ORDER", label: byOrder },
  { id: "IMPORT", label: imported },
];

/** The badge of a customer's record. Who was typed in at the till carries none. */
export function acquisitionSourceLabel(source: AcquisitionSource | null | undefined): string | null {
  if (source === "ONLINE") return online();
  if (source === "ORDER") return byOrder();
  return source === "IMPORT" ? imported() : null;
}

interface LoyaltyModeChoice {
  mode: LoyaltyMode;
  icon: LucideIcon;
  title: () => string;
  subtitle: () => string;
}

export const LOYALTY_MODE_CHOICES: readonly LoyaltyModeChoice[] = [
  {
    mode: "POINTS",
    icon: Wallet,
    title: () => customerTranslate("Cagnotte"),
    subtitle: () => customerTranslate("Chaque achat remplit sa cagnotte"),
  },
  {
    mode: "STAMPS",
    icon: Stamp,
    title: () => customerTranslate("Visites"),
    subtitle: () => customerTranslate("Un produit offert après N visites"),
  },
  {
    mode: "REWARDS",
    icon: Gift,
    title: () => customerTranslate("Points"),
    subtitle: () => customerTranslate("Il gagne des points et choisit sa récompense"),
  },
];
