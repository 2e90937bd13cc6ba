import type { CashMovementType } from "@/core/cash/reports";

/** Stored in French whatever the language of the till; screens translate them when they show them. */
export const CASH_MOVEMENT_REASONS: Readonly<Record<CashMovementType, readonly [string, ...string[]]>> = {
  OUT: ["Achat marchandises", "Fournitures", "Retrait coffre", "Remboursement client", "Autre"],
  IN: ["Apport de monnaie", "Fond de caisse", "Autre"],
};

const MAX_REASON = 200;

export function cashMovementReasonText(reason: string, note: string): string {
  const remark = note.trim();
  return (remark ? `${reason} — ${remark}` : reason).slice(0, MAX_REASON);
}
