import { currencySymbol, tr } from "@/i18n";
import { BLANK_FORMULA } from "@/pricing/blankFormula";
import type { Formula, FormulaGroup, FormulaKind } from "@/pricing/formulaEngine";

export interface FormulaPartProps {
  draft: FormulaDraft;
  set: (changes: Partial<FormulaDraft>) => void;
}

/** A formula under edit. What the server keeps beside these fields goes with it. */
export type FormulaDraft = Omit<Formula, "id">;

export const FORMULA_KIND_LABELS: Readonly<Record<FormulaKind, () => string>> = {
  FIXED_PRICE: () => tr("Prix fixe"),
  BUY_X_GET_Y: () => tr("X acheté = Y offert"),
  PERCENT: () => tr("Remise en %"),
};

export const newGroup = (role: FormulaGroup["role"], name: string): FormulaGroup => ({
  role,
  name,
  quantity: 1,
  categoryIds: [],
  productIds: [],
});

export function FORMULA_DEFAULTS(kind: FormulaKind): FormulaDraft {
  const draft: FormulaDraft = {
    name: "",
    ...BLANK_FORMULA,
    kind,
    groups: [],
  };

  if (kind === "BUY_X_GET_Y")
    return {
      ...draft,
      buyQuantity: 1,
      getQuantity: 1,
      getPercent: 100,
      groups: [newGroup("COMPONENT", tr("Articles concernés"))],
    };
  if (kind === "PERCENT")
    return { ...draft, percent: 20, groups: [newGroup("TRIGGER", tr("Acheté")), newGroup("TARGET", tr("Remisé"))] };
  return { ...draft, groups: [newGroup("COMPONENT", tr("Choix 1")), newGroup("COMPONENT", tr("Choix 2"))] };
}

export const normalizeFormulaPayload = (draft: FormulaDraft): FormulaDraft => ({
  ...draft,
  name: draft.name.trim(),
  description: draft.description?.trim() || null,
  groups: draft.groups.map((group) => ({ ...group, name: group.name.trim() })),
});

/** A number as it is typed: null for none, NaN for what is no number. */
export function parseDecimalInput(text: string): number | null {
  const typed = text.trim().replace(",", ".");
  if (typed === "") return null;
  return /^[-+]?(\d+\.?\d*|\.\d+)$/.test(typed) ? Number(typed) : Number.NaN;
}

export type FormulaField = "name" | "price" | "buyQuantity" | "getQuantity" | "getPercent" | "percent";

export interface FormulaValidationError {
  /** The part of the editor that holds what is wrong. */
  section: "infos" | "composition" | "schedule";
  message: string;
  field?: FormulaField;
}

/** A percentage that can be left blank; one that cannot be read must never pass for "all of it". */
const isPercent = (value: number | null | undefined): boolean => typeof value === "number" && value > 0 && value <= 100;
const isCount = (value: number | null | undefined): boolean =>
  typeof value === "number" && Number.isInteger(value) && value >= 1 && value <= 100;
const isBlank = (value: number | null | undefined): value is null | undefined => value === null || value === undefined;
const isAmount = (value: number | null | undefined): boolean => typeof value === "number" && value >= 0;

export const isGroupEmpty = ({ categoryIds, productIds }: FormulaGroup): boolean =>
  categoryIds.length === 0 && productIds.length === 0;
export const hasBadSupplement = ({ optional, addOnPrice }: FormulaGroup): boolean =>
  Boolean(optional) && !isBlank(addOnPrice) && !isAmount(addOnPrice);
export const isGroupFaulty = (group: FormulaGroup): boolean =>
  group.name.trim() === "" || isGroupEmpty(group) || hasBadSupplement(group);

function numberFault({
  kind,
  price,
  buyQuantity,
  getQuantity,
  getPercent,
  percent,
}: FormulaDraft): FormulaValidationError | undefined {
  const fault = (field: FormulaField, message: string): FormulaValidationError => ({
    section: "infos",
    message,
    field,
  });

  if (kind === "FIXED_PRICE")
    return isAmount(price) ? undefined : fault("price", tr("Indiquez le prix de la formule."));
  if (kind === "PERCENT")
    return isPercent(percent) ? undefined : fault("percent", tr("Indiquez un pourcentage entre 1 et 100."));

  const counts = [
    ["buyQuantity", buyQuantity],
    ["getQuantity", getQuantity],
  ] as const;

  for (const [field, count] of counts)
    if (isBlank(count)) return fault(field, tr("Indiquez combien sont achetés et combien sont offerts."));
  for (const [field, count] of counts)
    if (!isCount(count)) return fault(field, tr("Les articles se comptent en nombres entiers, de 1 à 100."));

  return isBlank(getPercent) || isPercent(getPercent)
    ? undefined
    : fault("getPercent", tr("Indiquez un pourcentage entre 1 et 100."));
}

function groupsFault({ kind, groups }: FormulaDraft): string | undefined {
  if (groups.length === 0) return tr("Ajoutez au moins un groupe.");
  if (groups.some((group) => group.name.trim() === "" || isGroupEmpty(group)))
    return tr("Chaque groupe a un nom et au moins une catégorie ou un article.");
  if (kind === "FIXED_PRICE" && groups.every(({ optional }) => optional))
    return tr("Gardez au moins un groupe obligatoire.");
  if (kind === "PERCENT" && !groups.some(({ role }) => role === "TARGET"))
    return tr("Choisissez sur quoi porte la remise.");
  return groups.some(hasBadSupplement) ? tr("Le supplément d’une étape est un prix, par exemple 2,50.") : undefined;
}

/** The first thing that keeps the formula from being saved. */
export function validateFormula(draft: FormulaDraft): FormulaValidationError | undefined {
  if (draft.name.trim() === "") return { section: "infos", message: tr("Donnez un nom à la formule."), field: "name" };

  const inNumbers = numberFault(draft);
  if (inNumbers) return inNumbers;

  const inGroups = groupsFault(draft);
  if (inGroups) return { section: "composition", message: inGroups };
  if (Boolean(draft.availableFrom) !== Boolean(draft.availableTo))
    return { section: "schedule", message: tr("Indiquez l’heure de début et l’heure de fin.") };
  return undefined;
}

export const formatGroupLabel = ({ name, quantity }: Pick<FormulaGroup, "name" | "quantity">): string =>
  quantity > 1 ? `${quantity}× ${name}` : name;

/** Amounts of a draft may be under edit: what is no number yet is written as nothing. */
export const twoDecimals = (amount: number | null | undefined): string => (amount || 0).toFixed(2);
const plain = (value: number | null | undefined, fallback: number): number =>
  typeof value === "number" && !Number.isNaN(value) ? value : fallback;

const joined = (groups: readonly FormulaGroup[]) => groups.map(formatGroupLabel).join(" + ");

/** The deal in one line. */
export function summarizeFormula(
  { kind, groups, price, buyQuantity, getQuantity, getPercent, percent }: FormulaDraft,
  symbol = currencySymbol(),
): string {
  if (kind === "BUY_X_GET_Y") {
    const off = plain(getPercent, 100);
    const given = off >= 100 ? tr("offert(s)") : tr("à -{{p0}} %", { p0: off });

    return tr("{{p0}} acheté(s) = {{p1}} {{p2}} · {{p3}}", {
      p0: plain(buyQuantity, 1),
      p1: plain(getQuantity, 1),
      p2: given,
      p3: groups[0]?.name ?? "",
    });
  }

  if (kind === "PERCENT") {
    const triggers = groups.filter(({ role }) => role === "TRIGGER");
    const targets = joined(groups.filter(({ role }) => role === "TARGET"));
    const off = plain(percent, 0);

    return triggers.length > 0
      ? tr("{{p0}} acheté = -{{p1}} % sur {{p2}}", { p0: joined(triggers), p1: off, p2: targets })
      : tr("-{{p0}} % sur {{p1}}", { p0: off, p1: targets });
  }

  const extras = groups
    .filter(({ optional }) => optional)
    .map(({ name, addOnPrice }) => ` (+ ${name} ${twoDecimals(addOnPrice)})`);

  return `${joined(groups.filter(({ optional }) => !optional))} = ${twoDecimals(price)} ${symbol}${extras.join("")}`;
}

export const formatTimeWindow = ({
  availableFrom,
  availableTo,
}: Pick<Formula, "availableFrom" | "availableTo">): string =>
  availableFrom && availableTo ? `${availableFrom}–${availableTo}` : tr("Toute la journée");
