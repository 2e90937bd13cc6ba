import { customerTranslate } from "@/customers/i18n";
import { parseStampsRequired, STAMPS_PRESETS } from "./loyaltyForm";
import { PresetPicker } from "./PresetPicker";
import { ProductSelect } from "./ProductSelect";
import { listRewardProducts } from "./rewardSuggestions";
import type { RuleFormProps } from "./ruleForm";
import { StampCardPreview } from "./StampCardPreview";

export function StampsRuleForm({ form, saved, groups = [], onChange }: RuleFormProps) {
  const { rewardProductId } = form;
  const products = listRewardProducts(groups);
  const { rewardProduct } = saved;
  const missing = rewardProduct && !products.some(({ id }) => id === rewardProduct.id) ? [rewardProduct] : [];
  const rewardName = [...products, ...missing].find(({ id }) => id === rewardProductId)?.name ?? null;
  const count = parseStampsRequired(form);

  return (
    <div className="flex flex-col gap-3">
      <p>{customerTranslate("Au bout de")}</p>
      <PresetPicker
        label={customerTranslate("Nombre d'achats")}
        presets={STAMPS_PRESETS}
        value={form.stamps}
        isCustom={form.stampsCustom}
        suffix={customerTranslate("achats")}
        onChange={(stamps, stampsCustom) => onChange({ stamps, stampsCustom })}
      />
      <p>{customerTranslate("achats, le client reçoit")}</p>
      <p className="flex flex-wrap items-center gap-2">
        <ProductSelect
          label={customerTranslate("Produit offert")}
          value={rewardProductId}
          groups={groups}
          missing={missing}
          onChange={(id) => onChange({ rewardProductId: id })}
        />
        {customerTranslate("offert.")}
      </p>
      {count !== null && <StampCardPreview count={count} rewardName={rewardName} />}
    </div>
  );
}
