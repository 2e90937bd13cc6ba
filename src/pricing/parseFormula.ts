import { asList, asText, asTexts, isRecord } from "@/core/lib/json";
import type { Formula, FormulaGroup } from "./formulaEngine";

const ROLES: ReadonlyArray<FormulaGroup["role"]> = ["COMPONENT", "TRIGGER", "TARGET"];

function parseGroup(value: unknown): FormulaGroup | null {
  if (!isRecord(value)) return null;
  const role = ROLES.find((known) => known === value.role);
  if (!role) return null;

  return {
    ...value,
    role,
    name: asText(value.name) ?? "",
    quantity: Number(value.quantity) || 0,
    productIds: asTexts(value.productIds),
    categoryIds: asTexts(value.categoryIds),
  };
}

/** A formula whose lists are lists. One broken record must not stop the prices of every cart. */
export function parseFormula(value: unknown): Formula | null {
  if (!isRecord(value) || typeof value.id !== "string") return null;

  return {
    ...(value as unknown as Formula),
    name: asText(value.name) ?? "",
    availableDays: asList(value.availableDays).filter((day) => typeof day === "number"),
    groups: asList(value.groups)
      .map(parseGroup)
      .filter((group) => group !== null),
  };
}
