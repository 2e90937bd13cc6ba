import { Hash, type LucideIcon, Salad } from "lucide-react";
import { tr } from "@/i18n";
import type { AdminOptionGroup } from "./records";

type OptionType = AdminOptionGroup["type"];

export const OPTION_TYPE_LABELS: Readonly<Record<OptionType, () => string>> = {
  SINGLE: () => tr("Unique"),
  MULTIPLE: () => tr("Multiple"),
  QUANTITY: () => tr("Compteur"),
  INGREDIENT: () => tr("Ingredients"),
};

export const OPTION_TYPE_ICONS: Partial<Record<OptionType, LucideIcon>> = { QUANTITY: Hash, INGREDIENT: Salad };
