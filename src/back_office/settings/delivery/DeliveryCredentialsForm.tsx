/*
 * Draws the fields for the platform being set up and the button that saves them. Values come from
 * the draft in `form` and each keystroke goes back through `edit`, so nothing reaches the server
 * before `save`. Which fields appear depends on the platform, and the footer warns when stored
 * keys won't follow a changed address or when credentials are missing. The access token is drawn
 * in one place at a time: among the main fields for Deliveroo, under the advanced options for the
 * others.
 */
import { tr } from "@/i18n";
import { CollapsibleSettingsRow, SettingsRow, SettingsSection, TextFieldRow } from "@/ui/settings";
import {
  areKeysLeftBehind,
  type DeliveryConfigForm,
  deliveryPlatformLabel,
  hasDeliveryCredentials,
  usesWebhookSecretField,
} from "./deliveryConfig";
import type { DeliverySettings } from "./useDeliveryConfig";

/**
 * `active` is left out because it is a boolean, and the helpers below need a string to put in a
 * text field.
 */
type TextField = Exclude<keyof DeliveryConfigForm, "active">;

/** What the platform gave the restaurant. Stored secrets are never shown: their fields only say that they are there. */
export function DeliveryCredentialsForm({
  delivery: { platform, form, stored, edit, isSaving, save },
}: {
  delivery: DeliverySettings;
}) {
  const label = deliveryPlatformLabel(platform);
  // Compares the typed addresses with the stored ones, so it can turn true and back to false while
  // somebody types.
  const isMoving = areKeysLeftBehind(form, stored);
  // During a move, the client secret, access token and refresh token count as not stored: their
  // placeholders ask for them again. The webhook secret still counts as stored. Without a move,
  // all the stored flags hold.
  const kept = isMoving ? { hasWebhookSecret: stored.hasWebhookSecret } : stored;
  const field = (name: TextField, title: string, placeholder: string) => (
    <TextFieldRow
      label={title}
      value={form[name]}
      placeholder={placeholder}
      onChange={(text) => edit({ [name]: text })}
    />
  );
  // The value is what was typed since the form was filled, as stored secrets come in blank. A
  // stored one shows through the placeholder alone, and leaving the field empty keeps it.
  const secret = (
    name: TextField,
    title: string,
    isStored: boolean | undefined,
    placeholder: string,
    helpText?: string,
  ) => (
    <TextFieldRow
      type="password"
      label={title}
      value={form[name]}
      placeholder={isStored ? tr("Déjà renseigné - laisse vide pour garder") : placeholder}
      helpText={helpText}
      onChange={(text) => edit({ [name]: text })}
    />
  );

  return (
    <>
      <SettingsSection
        title={tr("Connexion {{p0}}", { p0: label })}
        footer={
          isMoving
            ? tr("Les clés enregistrées restent à l'ancienne adresse : saisis celles de la nouvelle.")
            : !hasDeliveryCredentials(platform, form, kept) &&
              tr("Identifiants incomplets : les commandes {{p0}} ne pourront pas être reçues ni acceptées.", {
                p0: label,
              })
        }
      >
        {field("externalStoreId", tr("Identifiant du restaurant"), tr("Identifiant chez la plateforme"))}
        {platform === "UBER_EATS" && (
          <>
            {field("clientId", tr("Client ID"), tr("Client ID de l'application Uber"))}
            {secret(
              "clientSecret",
              tr("Client Secret"),
              kept.hasClientSecret,
              tr("Coller le client secret"),
              tr("Sert aussi à vérifier la signature des webhooks entrants."),
            )}
          </>
        )}
        {platform === "DELIVEROO" &&
          secret("accessToken", tr("Clé API"), kept.hasAccessToken, tr("Coller la clé API Deliveroo"))}
        {usesWebhookSecretField(platform) &&
          secret(
            "webhookSecret",
            tr("Secret de signature webhook"),
            kept.hasWebhookSecret,
            tr("Coller le secret de signature"),
            platform === "UBER_EATS"
              ? tr("Optionnel : laisse vide si identique au client secret.")
              : tr("Fourni par Deliveroo pour la vérification des webhooks."),
          )}
        <CollapsibleSettingsRow label={tr("Options avancées")}>
          {field("callbackUrl", tr("URL de rappel (callback)"), "https://…")}
          {field("apiBaseUrl", tr("URL de l'API"), "https://…")}
          {platform !== "DELIVEROO" &&
            secret("accessToken", tr("Token d'accès"), kept.hasAccessToken, tr("Token partenaire"))}
          {secret("refreshToken", tr("Refresh token"), kept.hasRefreshToken, tr("Optionnel"))}
        </CollapsibleSettingsRow>
      </SettingsSection>
      <SettingsSection>
        <SettingsRow
          label={isSaving ? tr("Enregistrement...") : tr("Enregistrer la configuration livraison")}
          disabled={isSaving}
          onClick={() => void save()}
        />
      </SettingsSection>
    </>
  );
}
