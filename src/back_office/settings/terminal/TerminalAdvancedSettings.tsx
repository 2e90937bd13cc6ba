import { tr } from "@/i18n";
import { APP_ID } from "@/payments/terminal/sumupSwitch";
import { CollapsibleSettingsRow, SegmentedChoiceRow, SettingsSection, TextFieldRow } from "@/ui/settings";
import { DEFAULT_SALE_ID, type TerminalConfigForm } from "./terminalForm";
import type { TpeSettings } from "./useTpeConfig";

export function TerminalAdvancedSettings({ terminal: { provider, form, edit } }: { terminal: TpeSettings }) {
  const isSumUpAndroid = provider === "sumup" && form.sumupMode === "android_payment_switch";
  const hasReader = !isSumUpAndroid && provider !== "generic" && provider !== "worldline" && provider !== "zettle";
  const field = (name: keyof TerminalConfigForm, label: string, placeholder: string, helpText?: string) => (
    <TextFieldRow
      label={label}
      value={form[name]}
      placeholder={placeholder}
      helpText={helpText}
      onChange={(text) => edit({ [name]: text })}
    />
  );

  const readerPlaceholder = () => {
    if (provider === "adyen") return tr("Identifiant de l'appareil");
    return provider === "sumup" ? tr("Identifiant du lecteur Solo") : tr("Identifiant du lecteur");
  };

  return (
    <SettingsSection
      title={tr("Reglages avances")}
      footer={
        form.environment === "sandbox"
          ? tr("Les paiements ne debitent pas de vraie carte. A utiliser uniquement pour verifier la configuration.")
          : tr("Les paiements sont reels et debitent les clients.")
      }
    >
      {(hasReader || provider === "sumup") && (
        <CollapsibleSettingsRow label={tr("Options avancees")}>
          {provider === "adyen" && field("saleId", tr("Identifiant de vente"), DEFAULT_SALE_ID)}
          {provider === "sumup" &&
            field(
              "sumupAppId",
              tr("Identifiant de l'application"),
              APP_ID,
              tr("A modifier seulement si ton integrateur te l'a demande."),
            )}
          {hasReader &&
            field(
              "locationId",
              tr("Identifiant d'etablissement"),
              provider === "stripe" ? "tml_…" : tr("Optionnel"),
              tr("Utile si tu geres plusieurs sites avec le meme compte."),
            )}
          {hasReader &&
            field(
              "terminalId",
              tr("Identifiant du lecteur"),
              readerPlaceholder(),
              tr("Se remplit automatiquement en choisissant un lecteur detecte ci-dessus."),
            )}
        </CollapsibleSettingsRow>
      )}
      <SegmentedChoiceRow
        label={tr("Mode de fonctionnement")}
        value={form.environment}
        onChange={(environment) => edit({ environment })}
        options={[
          { value: "sandbox", label: tr("Mode test") },
          { value: "production", label: tr("Mode reel") },
        ]}
      />
    </SettingsSection>
  );
}
