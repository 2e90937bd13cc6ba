/*
 * Shows the Google Drive part of the report settings in one of three forms: nothing, a single row
 * to connect, or the connected account with its choices and actions. The status and the calls come
 * from useGoogleDrive, and this component keeps no state of its own. Each change is saved at once
 * through that hook, not gathered for a save button. While a call runs, the action rows are
 * disabled.
 */
import { HardDrive } from "lucide-react";
import { tr } from "@/i18n";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { MultiChoiceRow } from "./MultiChoiceRow";
import { REPORT_FORMATS, REPORT_FREQUENCIES } from "./reportEmails";
import { type GoogleDriveStatus, useGoogleDrive } from "./useGoogleDrive";

/**
 * An error wins over the date, so a failure shows even when an earlier deposit went well. With
 * neither, the note says when the first deposit is due. The date follows the browser's own
 * language and time zone.
 */
function accountNote({ lastError, lastSentAt }: GoogleDriveStatus): string {
  if (lastError) return lastError;
  if (!lastSentAt) return tr("Premier dépôt dans l’heure qui suit la fin de la journée.");

  return tr("Dernier dépôt : {{date}}", {
    date: new Date(lastSentAt).toLocaleString(undefined, { dateStyle: "medium", timeStyle: "short" }),
  });
}

/** Reports that lay themselves into the restaurant's own folder. Not there where the server has no such service. */
export function GoogleDrive() {
  const { status, isBusy, isWaiting, connect, save, disconnect, sendNow } = useGoogleDrive();
  // Also hidden while no status has loaded. An account that is still connected stays visible even
  // if the service is no longer available, so that it can be disconnected.
  if (!status || (!status.available && !status.connected)) return null;

  const help = tr(
    "Les rapports sont créés puis déposés automatiquement dans votre Google Drive, rangés dans un dossier par année (ex. 2026) : VARNO n’en garde aucune copie. VARNO n’a accès qu’au dossier qu’il crée, jamais au reste de votre Drive.",
  );

  // Waiting changes only the description: the row can still be clicked, so a Google page closed
  // too early can be opened again.
  if (!status.connected) {
    return (
      <SettingsSection title="Google Drive" footer={help}>
        <SettingsRow
          label={tr("Connecter Google Drive")}
          description={
            isWaiting
              ? tr("Terminez la connexion dans la page Google qui vient de s’ouvrir, puis revenez ici.")
              : tr("Vos rapports (PDF, Excel) déposés automatiquement dans votre Drive.")
          }
          icon={<HardDrive aria-hidden size={20} />}
          disabled={isBusy}
          onClick={() => void connect()}
        />
      </SettingsSection>
    );
  }

  // The two choices differ when emptied: no frequency is saved and means nothing is sent, while
  // unticking the last format is ignored, so a report keeps at least one. The folder link appears
  // only for an https address.
  const { accountEmail, folderUrl, needsReconnect, frequencies, formats, lastError } = status;

  return (
    <SettingsSection title="Google Drive" footer={help}>
      <SettingsRow
        label={accountEmail || tr("Compte Google connecté")}
        description={accountNote(status)}
        tone={lastError ? "danger" : "default"}
      >
        {folderUrl?.startsWith("https://") && (
          <a
            href={folderUrl}
            target="_blank"
            rel="noopener noreferrer"
            className="font-semibold text-action-text underline"
          >
            {tr("Ouvrir le dossier")}
          </a>
        )}
      </SettingsRow>
      {needsReconnect && (
        <SettingsRow label={tr("Reconnecter Google Drive")} disabled={isBusy} onClick={() => void connect()} />
      )}
      <MultiChoiceRow
        label={tr("Envoi automatique")}
        description={tr(
          "Choisissez la fréquence : chaque rapport part tout seul à la fin de sa période. Aucun coché : rien n’est envoyé.",
        )}
        options={REPORT_FREQUENCIES()}
        values={frequencies}
        onChange={(next) => void save({ frequencies: next })}
      />
      <MultiChoiceRow
        label={tr("Formats")}
        options={REPORT_FORMATS}
        values={formats}
        onChange={(next) => next.length > 0 && void save({ formats: next })}
      />
      <SettingsRow
        label={tr("Déposer le rapport d’hier maintenant")}
        disabled={isBusy || needsReconnect}
        onClick={() => void sendNow()}
      />
      <SettingsRow
        tone="danger"
        label={tr("Déconnecter Google Drive")}
        disabled={isBusy}
        onClick={() => void disconnect()}
      />
    </SettingsSection>
  );
}
