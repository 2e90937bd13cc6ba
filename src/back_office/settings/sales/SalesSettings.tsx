import { useState } from "react";
import { useNavigate } from "react-router";
import type { BusinessFeatures } from "@/core/business/features";
import { tr } from "@/i18n";
import { MODULE_OPTIONS, serviceTypesSummary } from "@/settings/device/preferenceOptions";
import { otherTillsStore, readOtherTills } from "@/tables/otherTills/otherTills";
import { countOpenTables } from "@/tables/store/openTables";
import { tableStore } from "@/tables/store/tableStore";
import { useConfirm } from "@/ui/dialogs";
import { SettingsRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { useSectionLink } from "../screen/offeredSections";
import { CreditNoteValidityGroup } from "./CreditNoteValidityGroup";
import { OrderTakingGroup } from "./OrderTakingGroup";
import { PaymentMeansGroups } from "./PaymentMeansGroups";
import { ServiceTypesView } from "./ServiceTypesView";
import { useBusinessFeatures } from "./useBusinessFeatures";
import { useSalesRules } from "./useSalesRules";

/** How orders are taken and paid. Every control applies at once. */
export function SalesSettings() {
  const navigate = useNavigate();
  const link = useSectionLink((address) => void navigate(address));
  const features = useBusinessFeatures();
  const sales = useSalesRules();
  const { confirm, dialog } = useConfirm();
  const [isServiceOpen, setServiceOpen] = useState(false);

  const switchModule = async (key: keyof BusinessFeatures, isOn: boolean) => {
    if (key === "tables" && !isOn) await readOtherTills();
    const open =
      key === "tables" && !isOn ? countOpenTables(tableStore.getState()) + otherTillsStore.getState().tables.length : 0;
    const question = tr("Tables encore ouvertes : {{p0}}. Elles restent accessibles jusqu'à leur encaissement.", {
      p0: open,
    });

    if (
      open === 0 ||
      (await confirm(tr("Désactiver les tables ?"), question, "warning", { confirm: tr("Désactiver") }))
    )
      features.update({ [key]: isOn });
  };

  if (isServiceOpen) return <ServiceTypesView features={features} onBack={() => setServiceOpen(false)} />;

  return (
    <>
      <SettingsSection
        title={tr("Modes de service")}
        footer={tr("Sur place, à emporter et livraison se règlent avec les prix, dans Modules > Menu.")}
      >
        <SettingsRow label={tr("Modes de service")} onClick={() => setServiceOpen(true)}>
          {serviceTypesSummary(features.features.serviceTypes)}
        </SettingsRow>
      </SettingsSection>
      <OrderTakingGroup features={features} sales={sales} />
      <PaymentMeansGroups sales={sales} />
      <CreditNoteValidityGroup />
      <SettingsSection
        title={tr("Terminal de paiement")}
        footer={tr(
          "Le compte de paiement se connecte dans Intégrations. Le lecteur physique s'associe dans la fiche de chaque appareil.",
        )}
      >
        <SettingsRow label={tr("Comptes connectés")} {...link("paiement")}>
          {tr("Terminal de paiement")}
        </SettingsRow>
      </SettingsSection>
      <SettingsSection
        title={tr("Modules")}
        footer={tr("Active uniquement ce que ton établissement utilise : chaque module ajoute des écrans à la caisse.")}
      >
        {MODULE_OPTIONS.map(({ key, label, description }) => (
          <SettingsToggleRow
            key={key}
            label={label}
            description={description}
            checked={Boolean(features.features[key])}
            onChange={(isOn) => void switchModule(key, isOn)}
          />
        ))}
      </SettingsSection>
      {dialog}
    </>
  );
}
