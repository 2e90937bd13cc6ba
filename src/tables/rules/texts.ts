import type { LineDiscount } from "@/core/orders/order";
import { formatMoney, tr } from "@/i18n";
import type { ReceiptStatus } from "@/tables/store/tableData";

/** Why a line is cancelled. They are kept in French: the cooks' papers and each screen have a language of their own. */
export const TABLE_CANCEL_REASONS: readonly string[] = [
  "Erreur de saisie",
  "Client a changé d’avis",
  "Produit indisponible",
  "Retour cuisine / qualité",
];

export function lineDiscountShortLabel({ type, value }: LineDiscount): string {
  if (type === "free") return tr("offert");
  return type === "percent" ? `-${value} %` : `-${formatMoney(value)}`;
}

export const RECEIPT_STATUS_TEXTS: Readonly<Record<ReceiptStatus, () => string>> = {
  off: () => tr("Pas de reçu imprimé (option désactivée)"),
  pending: () => tr("Impression du reçu en cours…"),
  printed: () => tr("Reçu imprimé"),
  failed: () => tr("Reçu non imprimé : imprimante en erreur"),
};
