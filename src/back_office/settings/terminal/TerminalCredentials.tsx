import { tr } from "@/i18n";
import { SegmentedChoiceRow, SettingsRow, SettingsSection, TextFieldRow } from "@/ui/settings";
import { isGatewayMoved, type TerminalConfigForm } from "./terminalForm";
import type { TpeSettings } from "./useTpeConfig";

/** What the provider asks for. A secret that the server has is never shown: its field only says that it is there. */
export function TerminalCredentials({ terminal: { provider, saved, form, edit } }: { terminal: TpeSettings }) {
  const needsConfig = provider !== "manual";
  const isSumUp = provider === "sumup";
  const isSumUpAndroid = isSumUp && form.sumupMode === "android_payment_switch";
  const isGateway = provider === "generic" || provider === "worldline";
  const isMoved = isGatewayMoved(saved.baseUrl, form.baseUrl);
  const field = (name: keyof TerminalConfigForm, label: string, placeholder: string, helpText?: string) => (
    <TextFieldRow
      label={label}
      value={form[name]}
      placeholder={placeholder}
      helpText={helpText}
      onChange={(text) => edit({ [name]: text })}
    />
  );
  const secret = (
    name: keyof TerminalConfigForm,
    label: string,
    isSet: boolean | undefined,
    placeholder: string,
    helpText?: string,
  ) => (
    <TextFieldRow
      type="password"
      label={label}
      value={form[name]}
      placeholder={isSet ? tr("Deja renseignee - laisse vide pour garder") : placeholder}
      helpText={helpText}
      onChange={(text) => edit({ [name]: text })}
    />
  );

  const merchant = (): [label: string, placeholder: string] => {
    if (isSumUp) return [tr("Code marchand"), tr("Code marchand SumUp")];
    if (provider === "adyen") return [tr("Compte marchand"), tr("Compte marchand Adyen")];
    return [tr("Identifiant marchand"), tr("Identifiant marchand")];
  };

  const mode = needsConfig ? ` · ${form.environment === "sandbox" ? tr("Mode test") : tr("Mode reel")}` : "";

  return (
    <SettingsSection
      title={tr("Connexion du terminal{{p0}}", { p0: mode })}
      footer={tr("Un champ laisse vide garde la valeur deja enregistree.")}
    >
      {!needsConfig && (
        <SettingsRow label={tr("Mode manuel : rien a configurer, le caissier confirme le paiement lui-meme.")} />
      )}
      {isSumUp && (
        <SegmentedChoiceRow
          label={tr("Mode SumUp")}
          value={form.sumupMode}
          onChange={(sumupMode) => edit({ sumupMode })}
          options={[
            { value: "android_payment_switch", label: tr("Android") },
            { value: "cloud", label: tr("Solo Cloud") },
          ]}
        />
      )}
      {needsConfig && !isSumUpAndroid && !isGateway && (
        <>
          {secret(
            "apiKey",
            provider === "zettle" ? tr("Identifiant client") : tr("Cle secrete du compte"),
            saved.hasApiKey,
            provider === "stripe" ? "sk_live_…" : tr("Fournie par ton prestataire de paiement"),
            tr("Disponible dans l'espace en ligne de ton prestataire de paiement."),
          )}
          {field("merchantId", ...merchant())}
        </>
      )}
      {isGateway && (
        <>
          {field(
            "baseUrl",
            tr("Adresse de la passerelle"),
            tr("https://passerelle.exemple.fr ou http://192.168.1.50:8080"),
          )}
          {secret(
            "gatewayApiKey",
            tr("Cle de la passerelle"),
            saved.hasGenericApiKey && !isMoved,
            tr("Optionnelle selon ton integrateur"),
            saved.hasGenericApiKey && isMoved
              ? tr("La clé enregistrée reste à l'ancienne adresse : saisis celle de la nouvelle.")
              : undefined,
          )}
        </>
      )}
      {provider === "zettle" &&
        secret("clientSecret", tr("Cle secrete client"), saved.hasClientSecret, tr("Fournie par Zettle"))}
      {isSumUp &&
        secret("sumupAffiliateKey", tr("Cle d'affiliation"), saved.hasSumupAffiliateKey, tr("Fournie par SumUp"))}
      {isSumUpAndroid && (
        <SettingsRow
          label={tr(
            "Ce mode ouvre l'application SumUp sur la tablette Android. Le lecteur doit deja etre appaire dans SumUp.",
          )}
        />
      )}
    </SettingsSection>
  );
}
