import { memo } from "react";
import { tr } from "@/i18n";
import type { FormulaApplication } from "@/pricing/formulaEngine";
import { TotalRow } from "./TotalRow";

type Money = (amount: number) => string;

export interface FormulaRowsProps {
  deals: ReadonlyArray<Pick<FormulaApplication, "formulaId" | "name" | "saving">>;
  money: Money;
}

const FormulaRow = memo(function FormulaRow({ name, saving, money }: { name: string; saving: number; money: Money }) {
  return <TotalRow isSaving label={tr("Formule {{p0}}", { p0: name })} amount={`-${money(saving)}`} />;
});

/** What the deals take off. Each keeps its row while others come and go before it: a large table has fifty. */
export function FormulaRows({ deals, money }: FormulaRowsProps) {
  const times = new Map<string, number>();

  return deals.map(({ formulaId, name, saving }) => {
    const time = (times.get(formulaId) ?? 0) + 1;
    times.set(formulaId, time);
    return <FormulaRow key={`${formulaId}-${time}`} name={name} saving={saving} money={money} />;
  });
}
