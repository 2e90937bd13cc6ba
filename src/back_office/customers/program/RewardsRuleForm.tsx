import { Plus } from "lucide-react";
import { useEffect, useEffectEvent, useRef } from "react";
import { customerCurrencySymbol, customerTranslate } from "@/customers/i18n";
import { POSButton } from "@/ui/kit";
import {
  type LoyaltyRewardRow,
  MAX_REWARDS,
  newRewardRow,
  parsePointsPerEuro,
  parseRewardCost,
  POINTS_PER_EURO_PRESETS,
} from "./loyaltyForm";
import { PresetPicker } from "./PresetPicker";
import { RewardRowEditor } from "./RewardRowEditor";
import { describeRewardsCatalogue, listRewardProducts, suggestRewardCost, suggestRewards } from "./rewardSuggestions";
import type { RuleFormProps } from "./ruleForm";

export function RewardsRuleForm({ form, saved, groups = [], onChange }: RuleFormProps) {
  const { rewards: rows } = form;
  const products = listRewardProducts(groups);
  const pointsPerEuro = parsePointsPerEuro(form.pointsPerEuro);
  const hasSuggested = useRef(false);

  const suggest = useEffectEvent(() => {
    const suggested = suggestRewards(products, pointsPerEuro ?? 1);
    if (hasSuggested.current || suggested.length === 0) return;
    hasSuggested.current = true;
    onChange({ rewards: suggested });
  });
  const isEmpty = rows.length === 0 && products.length > 0;
  useEffect(() => {
    if (isEmpty) suggest();
  }, [isEmpty]);

  const changeRows = (rewards: readonly LoyaltyRewardRow[]) =>
    onChange({ rewards: rewards.map((row) => ({ ...row, isUntouched: false })) });
  const changeRow = (key: string, changes: Partial<LoyaltyRewardRow>) =>
    changeRows(rows.map((row) => (row.key === key ? { ...row, ...changes } : row)));

  const pickProduct = ({ key, pointsCost }: LoyaltyRewardRow, productId: string) => {
    const price = products.find(({ id }) => id === productId)?.price;
    changeRow(key, {
      productId,
      ...(!pointsCost && price ? { pointsCost: String(suggestRewardCost(price, pointsPerEuro ?? 1)) } : {}),
    });
  };

  const missing = saved.rewards
    .filter(({ productId, available }) => !available || !products.some(({ id }) => id === productId))
    .map(({ productId, name }) => ({
      id: productId,
      name,
      label: customerTranslate("{{p0}} (plus au menu)", { p0: name }),
    }));
  const complete = rows.flatMap(({ productId, pointsCost }) => {
    const name = [...products, ...missing].find(({ id }) => id === productId)?.name;
    const cost = parseRewardCost(pointsCost);
    return name && cost !== null ? [{ name, cost }] : [];
  });

  return (
    <div className="flex flex-col gap-3">
      <p>{customerTranslate("1 {{p0}} dépensé =", { p0: customerCurrencySymbol() })}</p>
      <PresetPicker
        label={customerTranslate("Points par euro")}
        presets={POINTS_PER_EURO_PRESETS}
        value={form.pointsPerEuro}
        isCustom={form.pointsPerEuroCustom}
        suffix={customerTranslate("points")}
        onChange={(value, pointsPerEuroCustom) => onChange({ pointsPerEuro: value, pointsPerEuroCustom })}
      />
      <p className="mt-2">{customerTranslate("Le client échange ses points contre :")}</p>
      {rows.some(({ isSuggested }) => isSuggested) && (
        <p className="text-sm text-muted">
          {customerTranslate("Suggestions tirées de votre menu : ajustez les produits et les coûts librement.")}
        </p>
      )}
      <ul className="flex flex-col gap-3">
        {rows.map((row, index) => (
          <RewardRowEditor
            key={row.key}
            row={row}
            position={index + 1}
            groups={groups}
            missing={missing.map(({ id, label }) => ({ id, name: label }))}
            taken={new Set(rows.filter(({ key }) => key !== row.key).map(({ productId }) => productId))}
            onPickProduct={(productId) => pickProduct(row, productId)}
            onTypeCost={(pointsCost) => changeRow(row.key, { pointsCost })}
            onRemove={() => changeRows(rows.filter(({ key }) => key !== row.key))}
          />
        ))}
      </ul>
      {rows.length < MAX_REWARDS && (
        <POSButton variant="secondary" onClick={() => changeRows([...rows, newRewardRow()])} className="self-start">
          <Plus aria-hidden size={18} />
          {customerTranslate("Ajouter une récompense")}
        </POSButton>
      )}
      {pointsPerEuro !== null && complete.length > 0 && (
        <p
          role="note"
          aria-label={customerTranslate("Aperçu du catalogue")}
          className="text-sm font-semibold text-action-text"
        >
          {describeRewardsCatalogue(pointsPerEuro, complete)}
        </p>
      )}
    </div>
  );
}
