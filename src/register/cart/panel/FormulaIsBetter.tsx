import { tr } from "@/i18n";

/** Why a discount that was chosen is not in the total. */
export const FormulaIsBetter = () => (
  <p role="status" className="rounded-md bg-warning-solid/15 px-3 py-2 text-sm font-semibold text-warning">
    {tr("Remise non appliquée : avec la formule, le client paie moins.")}
  </p>
);
