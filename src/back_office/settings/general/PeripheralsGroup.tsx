import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { tpeIntegrationStatus } from "@/back_office/shared/tpeStatus";
import { tr } from "@/i18n";
import { getTpeConfig } from "@/payments/terminal/tpeConfig";
import { lastScanLabel, scannerStore } from "@/register/barcode/scannerStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { DRAWER_MODE_LABELS } from "@/settings/device/preferenceOptions";
import { useLoaded } from "@/ui/page/useLoaded";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { useSectionLink } from "../screen/offeredSections";

/** What is plugged into this till, each leading to its own setting. */
export function PeripheralsGroup() {
  const navigate = useNavigate();
  const { printerCaisse, cashDrawerMode } = useStore(deviceSettingsStore);
  const lastScanAt = useStore(scannerStore, (state) => state.lastScanAt);
  // Wrapped: "no terminal" is an answer too.
  const { value: terminal } = useLoaded("terminal", async () => ({ config: await getTpeConfig() }));
  const link = useSectionLink((address) => void navigate(address));

  return (
    <SettingsSection
      title={tr("Périphériques")}
      footer={tr("Le ticket des clients servis sur cette caisse sort sur son imprimante ticket.")}
    >
      <SettingsRow label={tr("Ticket comptoir")} {...link("impression", "&tab=printers")}>
        {printerCaisse ? tr("Imprimante choisie") : tr("Non configuré")}
      </SettingsRow>
      <SettingsRow label={tr("Tiroir-caisse")} {...link("impression", "&tab=drawer")}>
        {DRAWER_MODE_LABELS()[cashDrawerMode]}
      </SettingsRow>
      <SettingsRow label={tr("Terminal de paiement")} {...link("paiement")}>
        {terminal && tpeIntegrationStatus(terminal.config).text}
      </SettingsRow>
      <SettingsRow
        label={tr("Lecteur code-barres")}
        description={tr("Branche un lecteur USB, puis scanne un produit depuis l'écran de vente.")}
      >
        {lastScanLabel(lastScanAt)}
      </SettingsRow>
    </SettingsSection>
  );
}
