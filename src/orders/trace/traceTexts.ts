import type { TraceEntry } from "@/core/orders/service/orderTrace";
import { tr } from "@/i18n";

export type TraceCategory = "sale" | "discount" | "cancel" | "cash" | "table" | "change" | "account";

/**
 * What the server writes down about the work of the staff: its category, and its name where the code does not say it.
 */
const ACTIONS: Readonly<Record<string, readonly [category: TraceCategory, label?: string]>> = {
  ORDER_CREATED: ["sale", "Commande créée"],
  ORDER_FINALIZED: ["sale", "Vente encaissée"],
  PAYMENT_CONFIRM: ["sale"],
  PAYMENT_COUNTER_CONFIRM: ["sale", "Paiement confirmé"],
  RECEIPT_PRINTED: ["sale", "Ticket imprimé"],
  RECEIPT_SENT: ["sale", "Ticket envoyé"],
  OFFLINE_SALE_SYNCED: ["sale", "Vente hors ligne transmise"],
  DISCOUNT_APPLIED: ["discount", "Remise"],
  PROMO_APPLIED: ["discount", "Code promo"],
  GROUP_DISCOUNT_APPLIED: ["discount", "Remise de groupe"],
  LOYALTY_REDEEMED: ["discount", "Points fidélité utilisés"],
  ITEM_DISCOUNT: ["discount", "Remise sur un article"],
  DISCOUNT: ["discount", "Remise sur la table"],
  TIP_CHANGED: ["sale", "Pourboire modifié"],
  ORDER_COMPLETED: ["sale", "Commande remise"],
  CUSTOMER_CHANGED: ["table", "Client attribué"],
  ORDER_CANCELLED: ["cancel", "Commande annulée"],
  ORDER_ITEM_CANCELLED: ["cancel", "Article annulé"],
  ORDER_REFUNDED: ["cancel", "Remboursement"],
  TPE_REFUND: ["cancel", "Remboursement TPE"],
  CREDIT_NOTE_ISSUED: ["cancel", "Avoir créé"],
  ITEM_CANCELLED: ["cancel", "Article annulé"],
  TABLE_CANCELLED: ["cancel", "Table annulée"],
  PAYMENT_COUNTER_REJECT: ["cancel", "Paiement refusé"],
  CASH_MOVEMENT: ["cash", "Mouvement d’espèces"],
  CASH_DRAWER_OPENED: ["cash", "Tiroir ouvert"],
  CASH_OPEN: ["cash", "Ouverture de caisse"],
  DEPOSIT_TAKEN: ["cash", "Acompte encaissé"],
  DEPOSIT_RETURNED: ["cash", "Acompte rendu"],
  Z_CLOSING: ["cash", "Clôture (Z)"],
  Z_REPRINT: ["cash", "Z réimprimé"],
  ORDER_ITEM_MOVED: ["table", "Article déplacé"],
  ITEM_MOVED: ["table", "Article déplacé"],
  TABLE_MOVED: ["table", "Table changée"],
  TABLES_MERGED: ["table", "Tables fusionnées"],
  TAKEN_FROM_REGISTER: ["table", "Table reprise de la caisse"],
  TAKEN_FROM_WAITER: ["table", "Table reprise en caisse"],
  CASHIER_CHANGED: ["table", "Changement de caissier"],
  WAITER_CHANGED: ["table", "Changement de serveur"],
  TABLE_TAKEN_OVER: ["table", "Table reprise"],
  DEFERRED: ["table", "Mise en impayé"],
  ITEM_MODIFIED: ["table", "Article modifié"],
  KITCHEN_CHANGES: ["table", "Modifications envoyées en cuisine"],
  ORDER_ADJUSTMENT: ["table", "Commande modifiée"],
  CASH_DRAWER_OPEN: ["account", "Tiroir ouvert"],
  ORDER_REFUND: ["account", "Remboursement"],
  LOGIN_SUCCESS: ["account", "Connexion"],
  LOGIN_FAILED: ["account", "Connexion refusée"],
  UPDATE_ROLE_PERMISSIONS: ["account", "Droits des rôles modifiés"],
  UPDATE_MEMBER_PERMISSIONS: ["account", "Droits d’une personne modifiés"],
  MEMBER_CREATED: ["account", "Compte créé"],
  MEMBER_CHANGED: ["account", "Compte modifié"],
  MEMBER_DISABLED: ["account", "Compte désactivé"],
  MEMBER_ENABLED: ["account", "Compte activé"],
  MEMBER_DELETED: ["account", "Compte supprimé"],
  PIN_CHANGED: ["account", "Code PIN modifié"],
  ACCOUNT_DELETION_ASKED: ["account", "Suppression de son compte demandée"],
  ACCOUNT_DELETION_CANCELLED: ["account", "Suppression de son compte annulée"],
  ACCOUNT_DELETED: ["account", "Compte supprimé"],
  PRICE_CHANGED: ["change", "Prix modifié"],
  TAKEAWAY_PRICE_CHANGED: ["change", "Prix à emporter modifié"],
};

export const traceFilters = (): ReadonlyArray<{ id: TraceCategory | "all"; label: string }> => [
  { id: "all", label: tr("Tout") },
  { id: "sale", label: tr("Ventes") },
  { id: "discount", label: tr("Remises") },
  { id: "cancel", label: tr("Annulations") },
  { id: "cash", label: tr("Caisse") },
  { id: "table", label: tr("Tables") },
  { id: "change", label: tr("Modifications") },
  { id: "account", label: tr("Compte") },
];

export const TRACE_DOTS: Readonly<Record<TraceCategory, string>> = {
  sale: "bg-success-solid",
  discount: "bg-warning-solid",
  cancel: "bg-error",
  cash: "bg-info",
  table: "bg-accent-3",
  change: "bg-info",
  account: "bg-light",
};

const STAFF_ACTION = "STAFF_ACTION";

export function traceCategory({ action, label }: Pick<TraceEntry, "action" | "label">): TraceCategory {
  if (action === STAFF_ACTION) return /caisse|clôture|impayé/i.test(label ?? "") ? "cash" : "change";
  return ACTIONS[action]?.[0] ?? "account";
}

export function traceActionLabel(action: string): string {
  const label = ACTIONS[action]?.[1];
  if (label) return tr(label);
  const words = action.toLowerCase().replaceAll("_", " ");
  return words.charAt(0).toUpperCase() + words.slice(1);
}

export function traceEntryTitle({ action, label, detail }: TraceEntry): string {
  if (action === STAFF_ACTION) return label || tr("Modification");
  const subject = label || (typeof detail?.productName === "string" ? detail.productName : "");
  return [traceActionLabel(action), subject].filter(Boolean).join(" · ");
}

export function traceEntryDetail({ detail }: TraceEntry): string | undefined {
  const { quantity, amount, discountAmount, refundAmount, reason, cancelReason, source } = detail ?? {};
  const money = amount ?? discountAmount ?? refundAmount;
  const typedReason = typeof cancelReason === "string" ? cancelReason : "";
  const parts = [
    typeof quantity === "number" && quantity > 1 ? `×${quantity}` : "",
    typeof money === "number" && money > 0 ? money.toFixed(2) : "",
    // What the server says by itself has its translation; what a person typed stays as it is.
    typeof reason === "string" ? tr(reason) : typedReason,
    source === "WAITER_APP" ? tr("app serveurs") : "",
  ].filter(Boolean);

  return parts.length > 0 ? parts.join(" · ") : undefined;
}
