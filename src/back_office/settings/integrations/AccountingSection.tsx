import { useState } from "react";
import { useNavigate } from "react-router";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { downloadFecExport, downloadFiscalExport } from "@/payments/fiscal/fiscalDownloads";
import { DateField } from "@/ui/date";
import { DownloadStatus } from "@/ui/page/DownloadStatus";
import { useDownload } from "@/ui/page/useDownload";
import { SegmentedChoiceRow, SettingsRow, SettingsSection } from "@/ui/settings";
import { useSectionLink } from "../screen/offeredSections";
import {
  type AccountingPeriodPreset,
  ACCOUNTING_PERIOD_PRESETS,
  accountingPresetRange,
  formatExportRange,
  validateExportRange,
} from "./accountingPeriods";

type ExportKind = "fec" | "csv";

/** The books of a period, for the accountant. */
export function AccountingSection() {
  const navigate = useNavigate();
  const link = useSectionLink((address) => void navigate(address));
  const [preset, setPreset] = useState<AccountingPeriodPreset>("lastMonth");
  const [period, setPeriod] = useState(() => accountingPresetRange("lastMonth"));
  const file = useDownload();
  const [running, setRunning] = useState<ExportKind>();

  const choosePreset = (next: AccountingPeriodPreset) => {
    setPreset(next);
    if (next !== "custom") setPeriod(accountingPresetRange(next));
  };

  const run = async (kind: ExportKind) => {
    const problem = validateExportRange(period);
    if (problem) return toast(problem, "error");
    setRunning(kind);

    try {
      const isDone = await file.run((signal) =>
        kind === "fec" ? downloadFecExport(period, signal) : downloadFiscalExport({ ...period, format: "csv" }, signal),
      );

      if (isDone) toast(kind === "fec" ? tr("Export FEC téléchargé") : tr("Export des ventes téléchargé"), "success");
    } catch (error) {
      reportError(`AccountingSection:${kind}`, error);
      toast(kind === "fec" ? tr("Erreur export FEC") : tr("Erreur export des ventes"), "error");
    } finally {
      setRunning(undefined);
    }
  };

  const exportRow = (kind: ExportKind, label: string, description: string) => (
    <SettingsRow
      label={running === kind ? tr("Export en cours...") : label}
      description={description}
      disabled={running !== undefined}
      onClick={() => void run(kind)}
    />
  );

  return (
    <>
      <SettingsSection
        title={tr("Période")}
        footer={tr("Période exportée : {{p0}}", { p0: formatExportRange(period) })}
      >
        <SegmentedChoiceRow
          label={tr("Période")}
          options={ACCOUNTING_PERIOD_PRESETS()}
          value={preset}
          onChange={choosePreset}
        />
        {preset === "custom" && (
          <>
            <SettingsRow label={tr("Du")}>
              <DateField
                label={tr("Début de période")}
                value={period.from}
                max={period.to}
                onChange={(from) => from && setPeriod({ ...period, from })}
                className="w-48"
              />
            </SettingsRow>
            <SettingsRow label={tr("Au")}>
              <DateField
                label={tr("Fin de période")}
                value={period.to}
                min={period.from}
                onChange={(to) => to && setPeriod({ ...period, to })}
                className="w-48"
              />
            </SettingsRow>
          </>
        )}
      </SettingsSection>
      <SettingsSection
        title={tr("Exports")}
        footer={tr(
          "Le FEC (fichier des écritures comptables) est le format demandé par l'administration fiscale et les comptables.",
        )}
      >
        {exportRow("fec", tr("Exporter le FEC"), tr("Fichier texte, 18 colonnes séparées par tabulation."))}
        {exportRow("csv", tr("Exporter les ventes en CSV"), tr("Une ligne par vente, ouvrable dans un tableur."))}
        <DownloadStatus download={file} />
      </SettingsSection>
      <SettingsSection
        title={tr("Envoi automatique")}
        footer={tr(
          "Les rapports de ventes peuvent être envoyés chaque semaine ou chaque mois à l'adresse de ton comptable.",
        )}
      >
        <SettingsRow
          label={tr("Envoi des rapports au comptable")}
          description={tr("Réglages dans Statistiques › Rapports par e-mail.")}
          {...link("statistiques")}
        />
      </SettingsSection>
    </>
  );
}
