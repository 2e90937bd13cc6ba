/*
 * Lists the movements of a loyalty balance, each with its label, day, optional note and signed
 * amount. It neither sorts nor adds up: the caller decides the order. The vocabulary helpers turn
 * a movement's type into a label and a tone, and the tone picks the text colour here.
 */
import { formatSignedLoyaltyCount } from "@/customers/format";
import { customerTranslate } from "@/customers/i18n";
import type { LoyaltyTransaction, LoyaltyUnit } from "@/customers/loyaltyService";
import { type LoyaltyTone, loyaltyTransactionLabel, loyaltyTransactionTone } from "@/customers/vocabulary";
import { customerDay } from "../dates";

/**
 * The Record type asks for a class for each tone, so a tone added to LoyaltyTone fails to compile
 * until it gets a colour here.
 */
const TONES: Readonly<Record<LoyaltyTone, string>> = {
  action: "text-success",
  warning: "text-warning",
  error: "text-error",
  info: "text-info",
  muted: "text-muted",
};

/** What moved a balance, in the order given. */
export function LoyaltyTransactionList({
  transactions,
  unit: unitNow = "points",
}: {
  transactions: readonly LoyaltyTransaction[];
  /**
   * The unit for movements that carry none of their own. A movement marked as stamps keeps that
   * wording and count even when the list is shown in points.
   */
  unit?: LoyaltyUnit;
}) {
  // An empty list gets a sentence instead of an empty ul.
  if (transactions.length === 0)
    return <p className="text-sm text-muted">{customerTranslate("Aucune transaction.")}</p>;

  return (
    <ul className="divide-y divide-border">
      {transactions.map(({ id, type, createdAt, note, points, unit = unitNow }) => (
        <li key={id} className="flex items-start justify-between gap-3 py-2.5">
          <div className="min-w-0 text-sm">
            <p>
              <strong className={TONES[loyaltyTransactionTone(type)]}>{loyaltyTransactionLabel(type, unit)}</strong>{" "}
              <span className="text-muted tabular-nums">{customerDay(createdAt)}</span>
            </p>
            {note && <p className="text-muted wrap-anywhere">{customerTranslate(note)}</p>}
          </div>
          <strong className="shrink-0 tabular-nums">{formatSignedLoyaltyCount(points, unit)}</strong>
        </li>
      ))}
    </ul>
  );
}
