import { getClient } from "@/core/http/client";
import { readList } from "@/back_office/shared/catalogue/adminCache";
import type { Formula } from "@/pricing/formulaEngine";
import { parseFormula } from "@/pricing/parseFormula";
import type { FormulaDraft } from "./formulaForm";

export const FORMULAS_PATH = "/api/admin/formulas";

export const fetchFormulas = async (): Promise<Formula[]> => (await readList(FORMULAS_PATH, "data")).flatMap((record) => parseFormula(record) ?? []);

/** Writes what was edited over the formula as it is now: somebody else may have changed the rest of it. */
export async function changeFormula(id: string, changes: Partial<FormulaDraft>): Promise<void> {
  const current = (await fetchFormulas()).find((formula) => formula.id === id);
  const { id: _id, ...body } = { ...current, ...changes, id };
  await getClient().put(`${FORMULAS_PATH}/${id}`, body);
}

export const deleteFormula = async (id: string): Promise<void> => void (await getClient().delete(`${FORMULAS_PATH}/${id}`));
