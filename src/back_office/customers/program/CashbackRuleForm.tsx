/*
 * Edits the cashback percentage of a loyalty program and shows an example of what it gives. The
 * form belongs to the parent: a pick is passed up as a patch holding the value and whether it was
 * typed by hand, so the two change together.
 */
import { customerTranslate } from "@/customers/i18n";
import { CASHBACK_PRESETS, parseCashbackPercent } from "./loyaltyForm";
import { PresetPicker } from "./PresetPicker";
import { describeCashbackExample } from "./rewardSuggestions";
import type { RuleFormProps } from "./ruleForm";

export function CashbackRuleForm({ form, onChange }: Pick<RuleFormProps, "form" | "onChange">) {
  // Recomputed on each render from the form; null hides the example sentence.
  const percent = parseCashbackPercent(form);

  return (
    <div className="flex flex-col gap-3">
      <p>{customerTranslate("Vos clients récupèrent")}</p>
      <PresetPicker
        label={customerTranslate("Pourcentage offert")}
        presets={CASHBACK_PRESETS}
        presetLabel={(preset) => `${preset} %`}
        value={form.cashback}
        isCustom={form.cashbackCustom}
        suffix="%"
        onChange={(cashback, cashbackCustom) => onChange({ cashback, cashbackCustom })}
      />
      <p>{customerTranslate("de leurs achats en réduction")}</p>
      {percent !== null && <p className="text-sm font-semibold text-action-text">{describeCashbackExample(percent)}</p>}
    </div>
  );
}
