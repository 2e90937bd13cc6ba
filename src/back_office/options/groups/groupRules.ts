import type { AdminOptionGroup } from "@/back_office/shared/catalogue/records";
import { type Edit, withStart } from "@/core/lib/edits";
import { tr } from "@/i18n";

export type OptionType = AdminOptionGroup["type"];
export type GroupRules = Pick<AdminOptionGroup, "type" | "minSelect" | "maxSelect" | "freeCount" | "maxQtyPerItem">;

export const OPTION_TYPE_CHOICES: ReadonlyArray<{ value: OptionType; label: () => string; description: () => string }> =
  [
    {
      value: "SINGLE",
      label: () => tr("Choix unique"),
      description: () => tr("Le client choisit 1 option (ex: cuisson)"),
    },
    {
      value: "MULTIPLE",
      label: () => tr("Choix multiples"),
      description: () => tr("Le client choisit plusieurs options (ex: supplements)"),
    },
    {
      value: "QUANTITY",
      label: () => tr("Avec quantite"),
      description: () => tr("Le client choisit une quantite par option (ex: sauces x2)"),
    },
    {
      value: "INGREDIENT",
      label: () => tr("Ingrédients inclus"),
      description: () => tr("Tout est inclus, le client retire ce qu'il ne veut pas (ex : crudités d'un burger)"),
    },
  ];

/** As typed: an empty field stays empty. */
export interface RulesForm {
  type: OptionType;
  isRequired: boolean;
  maxSelect: string;
  freeCount: string;
  maxQtyPerItem: string;
}

const shown = (count: number | null): string => (count ? String(count) : "");

export const rulesForm = ({ type, minSelect, maxSelect, freeCount, maxQtyPerItem }: GroupRules): RulesForm => ({
  type,
  isRequired: minSelect > 0,
  maxSelect: shown(maxSelect),
  freeCount: shown(freeCount),
  maxQtyPerItem: shown(maxQtyPerItem),
});

function countFrom(text: string, floor: number): number | null {
  const count = Number.parseInt(text, 10);
  return count >= floor ? count : null;
}

/** The rules as they are saved. Another type comes with its counts, which mean something else there. */
export const rulesEdit = (group: GroupRules, rules: GroupRules): Edit<GroupRules> =>
  rules.type === group.type ? withStart(rules, group) : rules;

/** What the register applies. Fields that the type does not have are left out of account, whatever stands in them. */
export function groupRules(form: RulesForm, storedMinimum: number): GroupRules {
  const { type, isRequired } = form;
  if (type === "INGREDIENT") return { type, minSelect: 0, maxSelect: null, freeCount: 0, maxQtyPerItem: null };
  if (type === "SINGLE")
    return { type, minSelect: isRequired ? 1 : 0, maxSelect: 1, freeCount: 0, maxQtyPerItem: null };

  const maxSelect = countFrom(form.maxSelect, 1);

  return {
    type,
    minSelect: isRequired ? Math.min(Math.max(1, storedMinimum), maxSelect ?? Number.POSITIVE_INFINITY) : 0,
    maxSelect,
    freeCount: countFrom(form.freeCount, 0) ?? 0,
    maxQtyPerItem: type === "QUANTITY" ? countFrom(form.maxQtyPerItem, 1) : null,
  };
}
