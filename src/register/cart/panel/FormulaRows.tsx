import { tr } from "@/i18n";
import type { FormulaApplication } from "@/pricing/formulaEngine";
import { TotalRow } from "./TotalRow";

export interface FormulaRowsProps {
  deals: ReadonlyArray<Pick<FormulaApplication, "formulaId" | "name" | "saving">>;
  money: (amount: number) => string;
}

/** What the deals take off. Each keeps its row while others come and go before it: a large table has fifty. */
export function FormulaRows({ deals, money }: FormulaRowsProps) {
  const times = new Map<string, number>();

  return deals.map(({ formulaId, name, saving }) => {
    const time = (times.get(formulaId) ?? 0) + 1;
    times.set(formulaId, time);

    return (
      <TotalRow
        key={`${formulaId}-${time}`}
        isSaving
        label={tr("Formule {{p0}}", { p0: name })}
        amount={`-${money(saving)}`}
      />
    );
  });
}
