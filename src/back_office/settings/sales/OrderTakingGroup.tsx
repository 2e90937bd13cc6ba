import { tr } from "@/i18n";
import { DISCOUNT_ROLE_OPTIONS } from "@/pricing/salesRules/salesRules";
import { FEATURE_OPTIONS } from "@/settings/device/preferenceOptions";
import { SegmentedChoiceRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import type { BusinessFeaturesDraft } from "./useBusinessFeatures";
import type { SalesRulesDraft } from "./useSalesRules";

interface OrderTakingGroupProps {
  features: BusinessFeaturesDraft;
  sales: SalesRulesDraft;
}

export function OrderTakingGroup({
  features: { features, update, updateAutoPreparation },
  sales: { rules, canEdit, update: updateRules },
}: OrderTakingGroupProps) {
  return (
    <SettingsSection title={tr("Prise de commande")}>
      <SettingsToggleRow
        label={tr("Envoi automatique en préparation")}
        description={tr("Les commandes payées partent directement en cuisine.")}
        checked={features.autoPreparation}
        onChange={updateAutoPreparation}
      />
      {features.tables && (
        <SettingsToggleRow
          label={tr("Encaisser sans table")}
          description={
            rules.directPayment
              ? tr("Activé : on peut encaisser directement depuis l'écran Caisse.")
              : tr(
                  "Désactivé : chaque commande (sur place et à emporter) doit d'abord être envoyée à une table, puis s'encaisse depuis la table. Pour tout le restaurant.",
                )
          }
          checked={rules.directPayment}
          disabled={!canEdit}
          onChange={(directPayment) => updateRules({ directPayment })}
        />
      )}
      <SettingsToggleRow
        label={tr("Demander le prénom du client")}
        description={tr("Un champ « Prénom » à l'encaissement, pour appeler la commande.")}
        checked={rules.askCustomerFirstName}
        disabled={!canEdit}
        onChange={(askCustomerFirstName) => updateRules({ askCustomerFirstName })}
      />
      <SegmentedChoiceRow
        label={tr("Remises autorisées")}
        description={
          canEdit
            ? tr("Qui peut accorder une remise à la caisse. Contrôlé aussi par le serveur.")
            : tr("Réglage réservé au patron ou au manager.")
        }
        value={rules.discountRoles}
        onChange={(discountRoles) => updateRules({ discountRoles })}
        options={DISCOUNT_ROLE_OPTIONS.map(({ value, label }) => ({ value, label: tr(label) }))}
      />
      {FEATURE_OPTIONS.map(({ key, label, description }) => (
        <SettingsToggleRow
          key={key}
          label={label}
          description={description}
          checked={Boolean(features[key])}
          onChange={(isOn) => update({ [key]: isOn })}
        />
      ))}
    </SettingsSection>
  );
}
