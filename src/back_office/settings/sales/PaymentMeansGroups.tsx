import { useStore } from "zustand";
import { toast } from "@/core/notify/notifStore";
import { currencySymbol, tr } from "@/i18n";
import { MEAL_VOUCHER_CAP_PRESETS } from "@/pricing/salesRules/salesRules";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { PAYMENT_METHOD_SWITCHES } from "@/settings/device/preferenceOptions";
import { SegmentedChoiceRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import type { SalesRulesDraft } from "./useSalesRules";

/** What this till takes, and how much of an order in meal vouchers. */
export function PaymentMeansGroups({ sales: { rules, canEdit, update } }: { sales: SalesRulesDraft }) {
  const { paymentMethods, setPaymentMethod } = useStore(deviceSettingsStore);

  return (
    <>
      <SettingsSection
        title={tr("Moyens de paiement")}
        footer={tr(
          "Réglage propre à cette caisse. Un moyen désactivé disparaît de l'écran d'encaissement ; au moins un moyen d'encaissement reste actif.",
        )}
      >
        {PAYMENT_METHOD_SWITCHES.map(({ key, label, description }) => (
          <SettingsToggleRow
            key={key}
            label={label}
            description={description}
            checked={paymentMethods[key]}
            onChange={(isOn) => {
              if (!setPaymentMethod(key, isOn)) toast(tr("Garde au moins un moyen d'encaissement actif."), "info");
            }}
          />
        ))}
        <SettingsToggleRow
          label={tr("Calcul du rendu monnaie")}
          description={tr("Affiche le calculateur de rendu quand on encaisse en espèces.")}
          checked={rules.changeCalculation}
          disabled={!canEdit}
          onChange={(changeCalculation) => update({ changeCalculation })}
        />
      </SettingsSection>
      <SettingsSection
        title={tr("Titres-restaurant")}
        footer={tr(
          "Montant maximum payé en titres-restaurant sur une commande ; le reste se règle en espèces ou par carte.",
        )}
      >
        <SegmentedChoiceRow
          label={tr("Plafond par jour")}
          value={rules.mealVoucherDailyCap}
          onChange={(mealVoucherDailyCap) => update({ mealVoucherDailyCap })}
          options={MEAL_VOUCHER_CAP_PRESETS.map((amount) => ({
            value: amount as number,
            label: `${amount} ${currencySymbol()}`,
          }))}
        />
      </SettingsSection>
    </>
  );
}
