import { tr } from "@/i18n";
import { countPendingModifications } from "@/kitchen/table/tableChanges";
import { unpaidQuantity } from "@/tables/rules/lines";
import type { TableLine, TableSession } from "@/tables/store/tableData";

/** Where the lines of a table stand with the kitchen. */
export interface TableProgress {
  /** To go out with the next send. */
  ready: TableLine[];
  readyQuantity: number;
  /** Kept for later. */
  held: TableLine[];
  heldQuantity: number;
  /** Sent lines with a change that the kitchen has not heard of. */
  pendingCount: number;
  hasUnpaid: boolean;
  /** Nothing was ever ordered. */
  isBare: boolean;
}

const quantityOf = (lines: readonly TableLine[]) => lines.reduce((sum, { quantity }) => sum + quantity, 0);

export function tableProgress({ items, orders }: TableSession): TableProgress {
  const ready = items.filter(({ sent, isHeld }) => !sent && !isHeld);
  const held = items.filter(({ sent, isHeld }) => !sent && isHeld);

  return {
    ready,
    readyQuantity: quantityOf(ready),
    held,
    heldQuantity: quantityOf(held),
    pendingCount: countPendingModifications(items),
    hasUnpaid: items.some((line) => unpaidQuantity(line) > 0),
    isBare: items.length === 0 && orders.length === 0,
  };
}

export interface MainButton {
  label: string;
  action: "free" | "send" | "pay";
  isModification: boolean;
  disabled: boolean;
}

interface MainButtonOptions {
  isSending: boolean;
  canPay: boolean;
  /** Of what is ready: sent already, and without an answer. It goes out by itself. */
  openQuantity?: number;
}

/** The one next thing to do with a table. Null: nothing that this person may do. */
export function tableMainButton(
  { isBare, pendingCount, readyQuantity }: TableProgress,
  { isSending, canPay, openQuantity = 0 }: MainButtonOptions,
): MainButton | null {
  const isModification = pendingCount > 0;
  if (isBare) return { label: tr("Libérer la table"), action: "free", isModification, disabled: false };

  const hasWork = readyQuantity > 0 || isModification;
  if (!hasWork && !isSending && !canPay) return null;

  const newQuantity = readyQuantity - openQuantity;

  const label = () => {
    // Asked to send the same again, a waiter would think that the kitchen never gets it, and order it there.
    if (isSending || (openQuantity > 0 && newQuantity === 0 && !isModification)) return tr("Envoi...");
    if (isModification)
      return newQuantity > 0
        ? tr("Envoyer en cuisine ({{p0}}) et les modifications", { p0: newQuantity })
        : tr("Envoyer les modifications ({{p0}})", { p0: pendingCount });
    return newQuantity > 0 ? tr("Envoyer en cuisine ({{p0}})", { p0: newQuantity }) : tr("Appeler l'addition");
  };

  // Also with nothing left to pay: money taken for a dish that was cancelled since is given back, and the rest is
  // booked.
  return { label: label(), action: hasWork ? "send" : "pay", isModification, disabled: isSending };
}
