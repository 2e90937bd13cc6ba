import { parsePrice } from "@/back_office/shared/catalogue/prices";
import { useCustomerApiClient } from "@/customers/client/customerApiClient";
import { CustomerConfirmDialog } from "@/customers/CustomerConfirmDialog";
import { type CustomerCatalogCategory, listMenuCategories } from "@/customers/customerService";
import { customerPlural, customerTranslate } from "@/customers/i18n";
import { ds, ErrorRetry, Panel, POSButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { listProductGroups } from "../productGroups";
import { CashbackRuleForm } from "./CashbackRuleForm";
import type { CustomerPreviewInput } from "./customerPreview";
import { CustomerPreviewPanel } from "./CustomerPreviewPanel";
import { ExpiryPicker } from "./ExpiryPicker";
import { type LoyaltyForm, needsModeChangeConfirm, parseRewardCost } from "./loyaltyForm";
import { LoyaltyHistoryConversion } from "./LoyaltyHistoryConversion";
import { LoyaltyModeCards } from "./LoyaltyModeCards";
import type { LoyaltySettings } from "./loyaltySettings";
import { LoyaltyStepCard } from "./LoyaltyStepCard";
import { LoyaltySwitch, LoyaltySwitchRow } from "./LoyaltySwitch";
import { describeBalanceReset } from "./loyaltyTexts";
import { RewardsRuleForm } from "./RewardsRuleForm";
import { buildRewardProductGroups, findCatalogProductName } from "./rewardSuggestions";
import { StampsRuleForm } from "./StampsRuleForm";
import { useLoyaltyProgram } from "./useLoyaltyProgram";

const RULE_FORMS = { POINTS: CashbackRuleForm, STAMPS: StampsRuleForm, REWARDS: RewardsRuleForm };

function previewInput(
  form: LoyaltyForm,
  saved: LoyaltySettings,
  catalogue: readonly CustomerCatalogCategory[],
): CustomerPreviewInput {
  const firstReward = form.rewards.find(({ productId }) => productId);
  const given = form.mode === "REWARDS" ? firstReward?.productId : form.rewardProductId;
  const savedName = [
    ...saved.rewards.map(({ productId, name }) => ({ id: productId, name })),
    ...(saved.rewardProduct ? [saved.rewardProduct] : []),
  ].find(({ id }) => id === given)?.name;

  return {
    mode: form.mode,
    cashbackPercent: parsePrice(form.cashback) || 0,
    stampsRequired: parsePrice(form.stamps) || 10,
    pointsPerEuro: parsePrice(form.pointsPerEuro) || 1,
    rewardName: (given && (findCatalogProductName(catalogue, given) ?? savedName)) || null,
    rewardCost: parseRewardCost(firstReward?.pointsCost ?? ""),
  };
}

interface LoyaltyProgramSettingsProps {
  restaurantName?: string | undefined;
  onSaved?: (saved: LoyaltySettings) => void;
}

/** Where the owner decides what coming back is worth. */
export function LoyaltyProgramSettings({ restaurantName, onSaved }: LoyaltyProgramSettingsProps) {
  const client = useCustomerApiClient();
  const catalogue = useLoaded("menu-categories", () => listMenuCategories(client));
  const { program, hasFailed, reload, isSaving, error, confirmCount, edit, save, cancelConfirm } =
    useLoyaltyProgram(onSaved);

  if (hasFailed) return <ErrorRetry message={customerTranslate("Réglages fidélité indisponibles.")} onRetry={reload} />;
  if (!program) return <div aria-busy className="h-96 animate-pulse rounded-lg bg-surface-2" />;

  const { saved, form } = program;
  const groups = catalogue.value && buildRewardProductGroups(listProductGroups(catalogue.value));
  const RuleForm = RULE_FORMS[form.mode];
  const collectLabel = customerTranslate("Demander le numéro à la borne, même sans programme");

  return (
    <div className="grid grid-cols-1 items-start gap-4 @5xl:grid-cols-[minmax(0,1fr)_22rem]">
      <div className="flex min-w-0 flex-col gap-4">
        <div className="flex flex-wrap items-start justify-between gap-3">
          <div className="min-w-0 flex-1 basis-64">
            <h2 className={ds.text.dialogTitle}>{customerTranslate("Programme de fidélité")}</h2>
            <p className="text-sm text-muted">
              {form.kioskRedeem
                ? customerTranslate(
                    "Les clients cumulent en borne et en caisse, et profitent de leurs avantages en borne et en caisse.",
                  )
                : customerTranslate(
                    "Les clients cumulent en borne et en caisse, et profitent de leurs avantages en caisse.",
                  )}
            </p>
            {saved.enabled && (
              <p className="text-sm font-semibold text-success">
                {customerTranslate("Actif ·")} {customerPlural(saved.stats.members, "{{n}} membre", "{{n}} membres")}
              </p>
            )}
          </div>
          <LoyaltySwitch checked={form.enabled} onChange={(enabled) => edit({ enabled })} />
        </div>
        <LoyaltyStepCard
          step={1}
          title={customerTranslate("Type de programme")}
          subtitle={customerTranslate("Choisissez comment vos clients sont récompensés")}
          isDimmed={!form.enabled}
        >
          <LoyaltyModeCards mode={form.mode} onChange={(mode) => edit({ mode })} />
          {needsModeChangeConfirm(form, saved) && (
            <p className="rounded-md bg-warning-solid/15 p-3 text-sm font-semibold text-warning">
              {describeBalanceReset(saved.accountsWithBalance, form.mode)}
            </p>
          )}
        </LoyaltyStepCard>
        <LoyaltyStepCard
          step={2}
          title={customerTranslate("Règle")}
          subtitle={customerTranslate("Combien vos clients récupèrent")}
          isDimmed={!form.enabled}
        >
          <RuleForm form={form} saved={saved} groups={groups} onChange={edit} />
          {form.mode !== "POINTS" && catalogue.error ? (
            <ErrorRetry
              message={customerTranslate("Impossible de charger le menu.")}
              onRetry={catalogue.reload}
              isRetrying={catalogue.isLoading}
            />
          ) : null}
          {form.mode !== "POINTS" && groups?.length === 0 && (
            <p className="text-sm text-muted">
              {customerTranslate("Aucun produit actif dans le menu pour l'instant.")}
            </p>
          )}
        </LoyaltyStepCard>
        <LoyaltyStepCard
          step={3}
          title={customerTranslate("Expiration")}
          subtitle={customerTranslate("Les avantages non utilisés expirent après")}
          isDimmed={!form.enabled}
        >
          <ExpiryPicker months={form.expiryMonths} onChange={(expiryMonths) => edit({ expiryMonths })} />
          <LoyaltySwitchRow
            title={customerTranslate("Les clients peuvent utiliser leurs points à la borne")}
            note={customerTranslate("Sans vérification : le numéro de téléphone suffit.")}
            label={customerTranslate("Utiliser les points à la borne")}
            checked={form.kioskRedeem}
            onChange={(kioskRedeem) => edit({ kioskRedeem })}
          />
        </LoyaltyStepCard>
        <Panel padding="lg">
          <LoyaltySwitchRow
            title={collectLabel}
            note={customerTranslate(
              "Les commandes sont enregistrées au numéro du client pour pouvoir les convertir en points plus tard.",
            )}
            label={collectLabel}
            checked={form.collectPhone}
            onChange={(collectPhone) => edit({ collectPhone })}
          />
        </Panel>
        {error && (
          <p role="alert" className="font-medium text-error">
            {error}
          </p>
        )}
        <POSButton
          variant="action"
          disabled={isSaving}
          onClick={() => void save()}
          className="self-start max-sm:w-full"
        >
          {isSaving ? customerTranslate("Enregistrement…") : customerTranslate("Enregistrer")}
        </POSButton>
        {saved.enabled && <LoyaltyHistoryConversion mode={saved.mode} />}
      </div>
      <CustomerPreviewPanel
        restaurantName={restaurantName ?? null}
        preview={previewInput(form, saved, catalogue.value ?? [])}
        stats={saved.stats}
        eurosPer100={saved.eurosPer100}
      />
      <CustomerConfirmDialog
        isOpen={confirmCount !== null}
        title={customerTranslate("Changer de programme ?")}
        message={describeBalanceReset(confirmCount ?? 0, form.mode)}
        confirmText={customerTranslate("Changer quand même")}
        variant="warning"
        isPending={isSaving}
        onConfirm={() => void save(true)}
        onCancel={cancelConfirm}
      />
    </div>
  );
}
