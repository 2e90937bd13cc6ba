import { tr } from "@/i18n";
import type { OrderTotals } from "@/pricing/orderTotals";

type Weighed = Pick<OrderTotals, "isFormulaBetter" | "isFormulaEqual">;

/** Why a discount that was chosen does not lower the total. */
export function discountNote({ isFormulaBetter, isFormulaEqual }: Weighed): string | undefined {
  if (isFormulaBetter) return tr("Remise non appliquée : avec la formule, le client paie moins.");
  if (isFormulaEqual) return tr("Remise sans effet : avec la formule, le client paie le même prix.");
  return undefined;
}

export function DiscountNote(weighed: Weighed) {
  const note = discountNote(weighed);
  if (!note) return null;

  return (
    <p role="status" className="rounded-md bg-warning-solid/15 px-3 py-2 text-sm font-semibold text-warning">
      {note}
    </p>
  );
}
