import { readListOrNone } from "@/back_office/shared/catalogue/adminCache";
import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { overColleagues } from "@/core/http/overColleagues";
import { type Edit, withStart } from "@/core/lib/edits";
import type { Formula, FormulaGroup } from "@/pricing/formulaEngine";
import { parseFormula } from "@/pricing/parseFormula";
import type { FormulaDraft } from "./formulaForm";

export const FORMULAS_PATH = "/api/admin/formulas";

export const fetchFormulas = async (): Promise<Formula[]> =>
  (await readListOrNone(FORMULAS_PATH, "data")).flatMap((record) => parseFormula(record) ?? []);

export async function changeFormula(id: string, changes: Edit<FormulaDraft>): Promise<void> {
  const readNow = async () => (await fetchFormulas()).find((formula) => formula.id === id);
  await getClient().put(`${FORMULAS_PATH}/${id}`, await overColleagues(changes, readNow));
}

export const switchFormula = ({ id, ...formula }: Formula): Promise<void> =>
  changeFormula(id, withStart({ ...formula, active: !formula.active }, formula));

/** The steps as a colleague has left them, when that is why the server refused ours. */
export function colleaguesSteps(error: unknown): FormulaGroup[] | undefined {
  const { code, groups } = failedAnswer(error).body;
  return code === "STEPS_CHANGED" ? (groups as FormulaGroup[]) : undefined;
}

export const deleteFormula = async (id: string): Promise<void> =>
  void (await getClient().delete(`${FORMULAS_PATH}/${id}`));
