/*
 * Shows the webhook address to copy into the platform's site, and offers a new secret and a test
 * order. Both actions go through a confirmation first, then through the shared hook, which reports
 * the outcome and sets `isBusy`. A new secret comes back as `revealedSecret` and gets a row of its
 * own to copy from.
 */
import { Copy } from "lucide-react";
import { toast } from "@/core/notify/notifStore";
import { copyText } from "@/core/platform/copyText";
import { tr } from "@/i18n";
import { useConfirm } from "@/ui/dialogs";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { type DeliveryConfig, deliveryPlatformLabel, deliveryWebhookUrl } from "./deliveryConfig";
import type { DeliverySettings } from "./useDeliveryConfig";

/**
 * When copying fails, the message asks for a copy by hand, which works because the row shows the
 * whole text.
 */
async function copy(text: string) {
  if (await copyText(text)) toast(tr("Copié dans le presse-papiers"), "success");
  else toast(tr("Copie impossible : sélectionne et copie le texte à la main"), "error");
}

/**
 * `break-all` lets a long address or secret wrap, so that all of it can be read and selected.
 */
const CopyRow = ({ label, text }: { label: string; text: string }) => (
  <SettingsRow
    label={label}
    description={<span className="font-mono break-all">{text}</span>}
    onClick={() => void copy(text)}
  >
    <Copy aria-hidden size={18} />
  </SettingsRow>
);

/** What the platform's own site has to be told, and a try. */
export function DeliveryWebhookPanel({
  delivery: { platform, isBusy, revealedSecret, regenerateSecret, sendTestOrder },
  config,
}: {
  delivery: DeliverySettings;
  /**
   * Passed apart from `delivery`, where it may be null: this panel is drawn once a configuration
   * exists.
   */
  config: DeliveryConfig;
}) {
  const { confirm, dialog } = useConfirm();
  // Follows the platform picked in the form, even before it is saved. An empty string means no
  // address, and turns the row into the red "not configured" one.
  const address = deliveryWebhookUrl(config, platform);

  // A refusal ends here without a message. `work` handles its own failures, so the callers can
  // drop the promise. The question shows up because `dialog` is rendered at the end of the panel.
  const ask = async (title: string, message: string, work: () => Promise<void>) => {
    if (await confirm(title, message, "warning")) await work();
  };

  return (
    <>
      <SettingsSection
        title={tr("Adresse du webhook {{p0}}", { p0: deliveryPlatformLabel(platform) })}
        footer={address && tr("À renseigner dans le portail partenaire de la plateforme.")}
      >
        {address ? (
          <CopyRow label={tr("URL du webhook")} text={address} />
        ) : (
          <SettingsRow
            tone="danger"
            label={tr("Non configuré")}
            description={tr(
              "Les plateformes ne peuvent pas joindre ce serveur : aucune commande de livraison n'arrivera.",
            )}
          />
        )}
      </SettingsSection>
      <SettingsSection
        title={tr("Sécurité et essai")}
        footer={tr(
          "Régénérer le secret coupe les connexions qui utilisent l'ancien : il faut le mettre à jour chez la plateforme.",
        )}
      >
        <SettingsRow
          label={tr("Régénérer le secret du webhook")}
          disabled={isBusy}
          onClick={() =>
            void ask(
              tr("Régénérer le secret"),
              tr("Les connexions qui utilisent l'ancien secret cesseront de fonctionner. Continuer ?"),
              regenerateSecret,
            )
          }
        />
        {revealedSecret && <CopyRow label={tr("Nouveau secret (affiché une seule fois)")} text={revealedSecret} />}
        <SettingsRow
          label={tr("Envoyer une commande de test")}
          description={tr("Crée une vraie commande de démonstration dans le restaurant.")}
          disabled={isBusy}
          onClick={() =>
            void ask(
              tr("Commande de test"),
              tr("Une commande de test sera créée et apparaîtra dans le suivi des commandes. Continuer ?"),
              sendTestOrder,
            )
          }
        />
      </SettingsSection>
      {dialog}
    </>
  );
}
