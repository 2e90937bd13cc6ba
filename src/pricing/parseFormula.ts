import { asList, asText, asTexts, isRecord } from "@/core/lib/json";
import type { Formula, FormulaGroup, FormulaKind } from "./formulaEngine";

const KINDS: readonly FormulaKind[] = ["FIXED_PRICE", "BUY_X_GET_Y", "PERCENT"];

/** Null for what is missing or cannot be read: as a zero it would make a set that costs nothing. */
function numberOrNull(value: unknown): number | null {
  const number = typeof value === "string" && value.trim() !== "" ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : null;
}

const ROLES: ReadonlyArray<FormulaGroup["role"]> = ["COMPONENT", "TRIGGER", "TARGET"];

function parseGroup(value: unknown): FormulaGroup | null {
  if (!isRecord(value)) return null;
  const role = ROLES.find((known) => known === value.role);
  if (!role) return null;

  return {
    ...value,
    ...("addOnPrice" in value ? { addOnPrice: numberOrNull(value.addOnPrice) } : {}),
    role,
    name: asText(value.name) ?? "",
    quantity: Number(value.quantity) || 0,
    productIds: asTexts(value.productIds),
    categoryIds: asTexts(value.categoryIds),
  };
}

/**
 * A formula whose lists are lists, and whose numbers are numbers. One broken record must not stop the prices of every
 * cart, nor one of a kind that this till cannot reckon with the page on which the owner has the others.
 */
export function parseFormula(value: unknown): Formula | null {
  if (!isRecord(value) || typeof value.id !== "string" || !KINDS.some((kind) => kind === value.kind)) return null;

  return {
    ...(value as unknown as Formula),
    price: numberOrNull(value.price),
    buyQuantity: numberOrNull(value.buyQuantity),
    getQuantity: numberOrNull(value.getQuantity),
    getPercent: numberOrNull(value.getPercent),
    percent: numberOrNull(value.percent),
    // Many a server leaves out what is null, and wants the formula back whole.
    description: asText(value.description) ?? null,
    image: asText(value.image) ?? null,
    availableFrom: asText(value.availableFrom) ?? null,
    availableTo: asText(value.availableTo) ?? null,
    categoryId: asText(value.categoryId) ?? null,
    name: asText(value.name) ?? "",
    availableDays: asList(value.availableDays).filter((day) => typeof day === "number"),
    groups: asList(value.groups)
      .map(parseGroup)
      .filter((group) => group !== null),
  };
}
