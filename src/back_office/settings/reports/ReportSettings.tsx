/*
 * Puts the e-mailed reports, the Google Drive deposits and the AI alerts on one settings page.
 * Reports and alerts are loaded and edited as two separate drafts from useReportSettings, but the
 * page appears only once both are there, and one save bar serves them together. Each field sends
 * up a patch with just its own key. Google Drive stands apart: it takes nothing from these drafts
 * and saves its own changes right away.
 */
import { tr } from "@/i18n";
import {
  InputRow,
  SegmentedChoiceRow,
  SettingsLoader,
  SettingsRow,
  SettingsSaveBar,
  SettingsSection,
  SettingsToggleRow,
} from "@/ui/settings";
import { GoogleDrive } from "./GoogleDrive";
import { MultiChoiceRow } from "./MultiChoiceRow";
import { REPORT_FORMATS, type ReportEmailSettings, REPORT_FREQUENCIES } from "./reportEmails";
import { useReportSettings } from "./useReportSettings";

/**
 * Hands on the text exactly as typed, spaces included. Trimming here would fight with the typing,
 * so it is left to the moment of saving.
 */
const AddressRow = ({
  label,
  value,
  placeholder,
  onChange,
}: {
  label: string;
  value: string;
  placeholder: string;
  onChange: (address: string) => void;
}) => (
  <InputRow
    label={label}
    type="email"
    autoComplete="off"
    value={value}
    placeholder={placeholder}
    onChange={(event) => onChange(event.target.value)}
    className="w-50"
  />
);

interface ReportGroupsProps {
  values: ReportEmailSettings;
  /**
   * Takes only the fields that changed, so that editing one leaves the others in the draft alone.
   */
  onEdit: (patch: Partial<ReportEmailSettings>) => void;
}

/**
 * The accountant's and the owner's groups work alike on separate fields, so a change to one
 * usually has its twin in the other. Without an e-mail service a warning comes first, but the
 * fields stay editable. An address can also be edited while its toggle is off.
 */
function ReportGroups({ values, onEdit }: ReportGroupsProps) {
  return (
    <>
      {!values.isEmailConfigured && (
        <SettingsSection>
          <SettingsRow
            tone="danger"
            label={tr("Envoi d'e-mails non configuré")}
            description={tr("Ce serveur n'envoie aucun e-mail : ces réglages sont gardés, mais rien ne part.")}
          />
        </SettingsSection>
      )}
      <SettingsSection
        title={tr("Rapport au comptable")}
        footer={tr(
          "Récapitulatif des ventes (CA TTC/HT, TVA, encaissements par moyen) de la période écoulée, dans l'e-mail et en pièce jointe (PDF, Excel ou CSV), envoyé une fois la journée de caisse terminée.",
        )}
      >
        <SettingsToggleRow
          label={tr("Envoyer au comptable")}
          checked={values.reportsEnabled}
          onChange={(reportsEnabled) => onEdit({ reportsEnabled })}
        />
        <AddressRow
          label={tr("Adresse e-mail")}
          value={values.reportEmail}
          placeholder="comptable@exemple.fr"
          onChange={(reportEmail) => onEdit({ reportEmail })}
        />
        <SegmentedChoiceRow
          label={tr("Fréquence")}
          options={REPORT_FREQUENCIES()}
          value={values.reportFrequency}
          onChange={(reportFrequency) => onEdit({ reportFrequency })}
        />
        <MultiChoiceRow
          label={tr("Pièces jointes")}
          description={tr("Excel et CSV contiennent le détail de chaque vente.")}
          options={REPORT_FORMATS}
          values={values.reportAttachments}
          onChange={(reportAttachments) => onEdit({ reportAttachments })}
        />
      </SettingsSection>
      <SettingsSection
        title={tr("Rapport au patron")}
        footer={tr("Même récapitulatif, à une autre adresse et à son propre rythme (chaque jour par défaut).")}
      >
        <SettingsToggleRow
          label={tr("Envoyer au patron")}
          checked={values.ownerReportsEnabled}
          onChange={(ownerReportsEnabled) => onEdit({ ownerReportsEnabled })}
        />
        <AddressRow
          label={tr("Adresse e-mail")}
          value={values.ownerReportEmail}
          placeholder="patron@exemple.fr"
          onChange={(ownerReportEmail) => onEdit({ ownerReportEmail })}
        />
        <SegmentedChoiceRow
          label={tr("Fréquence")}
          options={REPORT_FREQUENCIES()}
          value={values.ownerReportFrequency}
          onChange={(ownerReportFrequency) => onEdit({ ownerReportFrequency })}
        />
        <MultiChoiceRow
          label={tr("Pièces jointes")}
          options={REPORT_FORMATS}
          values={values.ownerReportAttachments}
          onChange={(ownerReportAttachments) => onEdit({ ownerReportAttachments })}
        />
      </SettingsSection>
    </>
  );
}

/** What leaves by itself once a business day is over. */
export function ReportSettings() {
  // The halves are edited through reports and alerts, while both goes to the save bar as their
  // common draft.
  const { reports, alerts, both } = useReportSettings();
  // Stays empty until both halves have values, so the content below can read either without a
  // check. Reports loaded with alerts still pending counts as not loaded.
  const values = reports.values && alerts.values && { reports: reports.values, alerts: alerts.values };

  // Asks again only for the half without values. If the reports arrived and the alerts failed, a
  // retry fetches the alerts and leaves the reports as they are.
  const reload = () => {
    if (!reports.values) reports.reload();
    if (!alerts.values) alerts.reload();
  };

  // One error is shown at a time, that of the reports first. The names known and alerts inside
  // hold plain values, while edits go through the outer reports and alerts.
  return (
    <SettingsLoader of={{ values, error: reports.error ?? alerts.error, reload }}>
      {({ reports: known, alerts: { aiAlertsEnabled, aiAlertsEmail } }) => (
        <>
          <ReportGroups values={known} onEdit={reports.edit} />
          <GoogleDrive />
          <SettingsSection
            title={tr("Alertes intelligentes")}
            footer={tr("Des alertes proactives (baisse d'activité, anomalies) sont envoyées par e-mail.")}
          >
            <SettingsToggleRow
              label={tr("Activer les alertes IA")}
              checked={aiAlertsEnabled}
              onChange={(isOn) => alerts.edit({ aiAlertsEnabled: isOn })}
            />
            <AddressRow
              label={tr("Adresse des alertes")}
              value={aiAlertsEmail}
              placeholder="manager@exemple.fr"
              onChange={(address) => alerts.edit({ aiAlertsEmail: address })}
            />
          </SettingsSection>
          <SettingsSaveBar drafts={[both]} />
        </>
      )}
    </SettingsLoader>
  );
}
