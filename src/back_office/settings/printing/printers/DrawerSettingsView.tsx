import { Check } from "lucide-react";
import { useStore } from "zustand";
import { usePermissions } from "@/core/permissions/usePermissions";
import { getPlatform } from "@/core/platform/platform";
import { tr } from "@/i18n";
import { type CashDrawerMode, deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cn } from "@/ui/kit";
import { InputRow, SettingsRow, SettingsSection } from "@/ui/settings";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";

const drawerModes = (): ReadonlyArray<{ mode: CashDrawerMode; label: string; description: string }> => [
  {
    mode: "printer",
    label: tr("Relie a l'imprimante"),
    description: tr("Le plus courant : le tiroir s'ouvre automatiquement via le cable de l'imprimante ticket."),
  },
  {
    mode: "independent",
    label: tr("Branche a part"),
    description: tr("Le tiroir a son propre cable, non relie a une imprimante."),
  },
  { mode: "disabled", label: tr("Pas de tiroir"), description: tr("Aucun tiroir connecte a la caisse.") },
];

function drawerStatusText(mode: CashDrawerMode, path: string | null): { text: string; ok: boolean } {
  if (mode === "disabled")
    return { text: tr("Pas de tiroir configure : rien ne s'ouvrira automatiquement."), ok: false };
  if (mode === "printer" || path) return { text: tr('Pret. Utilise "Tester le tiroir" pour verifier.'), ok: true };
  return { text: tr("Il manque l'adresse du tiroir pour terminer."), ok: false };
}

/** How the cash drawer opens. */
export function DrawerSettingsView() {
  const { tests } = usePrinting();
  const { can } = usePermissions();
  const { cashDrawerMode: mode, cashDrawerPath: path, setCashDrawerConfig } = useStore(deviceSettingsStore);
  const { printerCaisse } = usePrintersInUse();
  const status = drawerStatusText(mode, path);
  const modes = drawerModes();
  const lacksAddress = mode === "independent" && !path;

  return (
    <>
      <SettingsSection
        title={tr("Mode d'ouverture")}
        footer={
          mode === "independent"
            ? tr(
                'Cette adresse est fournie par ton installateur ou le manuel du tiroir. En cas de doute, prefere le mode "Relie a l\'imprimante".',
              )
            : tr("Choisis comment le tiroir doit s'ouvrir depuis la caisse.")
        }
      >
        {modes.map((each) => (
          <SettingsRow
            key={each.mode}
            label={each.label}
            description={each.description}
            onClick={() => setCashDrawerConfig(each.mode, path)}
          >
            {each.mode === mode && (
              <Check role="img" aria-label={tr("Mode choisi")} size={20} className="text-action-text" />
            )}
          </SettingsRow>
        ))}
        {mode === "independent" && (
          <InputRow
            label={tr("Adresse du tiroir")}
            placeholder={
              getPlatform() === "native"
                ? tr("Adresse Bluetooth ou reseau du tiroir")
                : tr("Port ou adresse reseau du tiroir")
            }
            value={path ?? ""}
            onChange={(event) => setCashDrawerConfig("independent", event.target.value)}
          />
        )}
      </SettingsSection>
      {mode !== "disabled" && (
        <SettingsSection>
          <SettingsRow
            label={tests.running === "drawer" ? tr("Test en cours...") : tr("Tester le tiroir")}
            disabled={!can("open_drawer") || tests.running !== null || lacksAddress}
            onClick={tests.testDrawer}
          />
        </SettingsSection>
      )}
      <SettingsSection title={tr("Etat du tiroir")}>
        <SettingsRow label={<span className={cn(status.ok ? "text-success" : "text-warning")}>{status.text}</span>} />
        <SettingsRow label={tr("Mode")}>{(modes.find((each) => each.mode === mode) ?? modes[0])?.label}</SettingsRow>
        <SettingsRow label={tr("Adresse")}>
          <span className="wrap-anywhere">{path ?? printerCaisse ?? tr("Aucune")}</span>
        </SettingsRow>
      </SettingsSection>
    </>
  );
}
