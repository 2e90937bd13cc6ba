/*
 * Draws the small badge for an option group's type, with tone, icon and label each looked up by
 * that type.
 */
import { OPTION_TYPE_ICONS, OPTION_TYPE_LABELS } from "@/back_office/shared/catalogue/optionTypes";
import type { AdminOptionGroup } from "@/back_office/shared/catalogue/records";
import { cn, ds } from "@/ui/kit";

const TONES = {
  SINGLE: ds.badge.action,
  MULTIPLE: ds.badge.neutral,
  QUANTITY: ds.badge.warning,
  INGREDIENT: ds.badge.action,
};

export function OptionTypeBadge({ type }: Pick<AdminOptionGroup, "type">) {
  const Icon = OPTION_TYPE_ICONS[type];

  // A type that has no label shows its raw value instead.
  return (
    <span className={cn(ds.badge.base, "py-0.5", TONES[type])}>
      {Icon && <Icon aria-hidden size={12} />}
      {OPTION_TYPE_LABELS[type]?.() ?? type}
    </span>
  );
}
