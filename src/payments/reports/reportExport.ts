import { businessStore } from "@/core/business/businessStore";
import type { PeriodReport } from "@/core/cash/reports";
import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { spreadsheetText } from "@/core/lib/spreadsheetText";
import { dateLocale, formatMoney, getCurrency, tr } from "@/i18n";
import { escapeHtml } from "@/printing/render/html/htmlDocument";
import { compactPeriodStamp } from "../session/reportPeriods";

/** What a report comes to, in every file that is made of it. The labels are those of the French books. */
const SUMMARY = [
  ["CA total TTC", "totalRevenue"],
  ["Especes", "totalCash"],
  ["Carte / TPE / Comptoir", "totalCard"],
  ["Commandes", "totalOrders"],
  ["Pourboires", "totalTips"],
  ["Entrees caisse", "totalMovementsIn"],
  ["Sorties caisse", "totalMovementsOut"],
  ["Especes attendues", "expectedCash"],
  ["Fond ouverture", "openingFloat"],
  ["Fond fermeture", "closingFloat"],
  ["Ecart caisse", "cashDifference"],
] as const;

interface SummaryRow {
  label: (typeof SUMMARY)[number][0];
  /** Undefined: the report has no such figure. */
  value: number | undefined;
  isCount: boolean;
}

const summaryOf = (report: PeriodReport): SummaryRow[] =>
  SUMMARY.map(([label, field]) => {
    const value = report[field];

    return {
      label,
      value: value === undefined || value === null ? undefined : round2(toNumber(value)),
      isCount: field === "totalOrders",
    };
  });

/** On the restaurant's clock, like the period that was asked for. */
export function reportDateText(moment: string): string {
  const date = new Date(moment);

  try {
    return date.toLocaleString(dateLocale(), { timeZone: businessStore.getState().timeZone });
  } catch {
    // Not a time zone this device knows.
    return date.toLocaleString(dateLocale());
  }
}

export type ReportFormat = "csv" | "html" | "xlsx";

export const reportFileName = (
  { zLevel }: Pick<PeriodReport, "zLevel">,
  start: string,
  end: string,
  format: ReportFormat,
): string => `rapport-${zLevel ?? "Z"}-${compactPeriodStamp(start)}-${compactPeriodStamp(end)}.${format}`;

const COLUMNS = [
  "section",
  "ligne",
  "type_rapport",
  "periode_debut",
  "periode_fin",
  "genere_le",
  "libelle",
  "valeur",
  "devise",
  "date_mouvement",
  "type_mouvement",
  "raison_mouvement",
  "montant_mouvement",
] as const;

type CsvRow = Partial<Record<(typeof COLUMNS)[number], string | number>>;

const csvField = (value: string | number | undefined): string =>
  `"${String(value ?? "")
    .replace(/\r?\n/g, " ")
    .replaceAll('"', '""')}"`;

/** For programs that read it in: amounts have a point, column names and labels stay French. */
export function reportCsv(report: PeriodReport): string {
  const common: CsvRow = {
    type_rapport: report.type,
    periode_debut: reportDateText(report.from),
    periode_fin: reportDateText(report.to),
    genere_le: reportDateText(report.generatedAt),
  };
  const summary = summaryOf(report).map(({ label, value, isCount }, index): CsvRow => ({
    section: "resume",
    ligne: index + 1,
    libelle: label,
    ...(value === undefined ? {} : { valeur: isCount ? value : value.toFixed(2) }),
    ...(isCount ? {} : { devise: getCurrency() }),
  }));
  const movements = report.movements.map(({ createdAt, type, reason, amount }, index): CsvRow => ({
    section: "mouvement",
    ligne: index + 1,
    date_mouvement: reportDateText(createdAt),
    type_mouvement: type,
    raison_mouvement: spreadsheetText(reason),
    montant_mouvement: toNumber(amount).toFixed(2),
    devise: getCurrency(),
  }));
  const lines = [...summary, ...movements].map((row) =>
    COLUMNS.map((column) => csvField({ ...common, ...row }[column])).join(";"),
  );

  return `\uFEFF${[COLUMNS.join(";"), ...lines].join("\n")}`;
}

export interface ReportSheet {
  name: string;
  rows: Array<Array<string | number | null>>;
}

export const reportSheets = (report: PeriodReport): ReportSheet[] => [
  {
    name: tr("Rapport {{p0}}", { p0: report.type }),
    rows: [
      [tr("Libellé"), tr("Valeur"), tr("Devise")],
      [tr("Période"), `${reportDateText(report.from)} → ${reportDateText(report.to)}`, null],
      [tr("Généré le"), reportDateText(report.generatedAt), null],
      ...summaryOf(report).map(({ label, value, isCount }) => [
        tr(label),
        value ?? null,
        isCount ? null : getCurrency(),
      ]),
    ],
  },
  {
    name: tr("Mouvements"),
    rows: [
      [tr("Date"), tr("Type"), tr("Raison"), tr("Montant"), tr("Devise")],
      ...report.movements.map(({ createdAt, type, reason, amount }) => [
        reportDateText(createdAt),
        type,
        reason || null,
        round2(toNumber(amount)),
        getCurrency(),
      ]),
    ],
  },
];

const STYLE = `
body { font-family: system-ui, sans-serif; max-width: 720px; margin: 32px auto; padding: 0 16px; color: #111; background: #fff; }
table { width: 100%; border-collapse: collapse; }
th, td { padding: 8px 4px; border-bottom: 1px solid #ddd; text-align: left; }
.value { text-align: right; font-weight: 700; white-space: nowrap; }
section { margin-top: 24px; padding: 12px 16px; border: 1px solid #ccc; border-radius: 8px; }
button { float: right; padding: 8px 16px; font: inherit; }
@media print { button { display: none; } }`;

const cells = (tag: "th" | "td", ...texts: string[]): string =>
  `<tr>${texts.map((text, index) => `<${tag}${index === texts.length - 1 ? ' class="value"' : ""}>${escapeHtml(text)}</${tag}>`).join("")}</tr>`;

/** A page of its own, for whoever wants to read or print the report without the till. */
export function reportHtml(report: PeriodReport): string {
  const title = escapeHtml(tr("Rapport {{p0}}", { p0: report.type }));
  const figure = (value: number, isCount: boolean | undefined) => (isCount ? String(value) : formatMoney(value));
  const summary = summaryOf(report).map(({ label, value, isCount }) =>
    cells("td", tr(label), value === undefined ? "-" : figure(value, isCount)),
  );
  const movements = report.movements.map(({ createdAt, type, reason, amount }) =>
    cells("td", reportDateText(createdAt), type, reason, formatMoney(amount)),
  );
  const movementTable = `<table>${cells("th", tr("Date"), tr("Type"), tr("Raison"), tr("Montant"))}${movements.join("")}</table>`;

  return `<!doctype html>
<html lang="fr">
<head><meta charset="utf-8"><title>${title}</title><style>${STYLE}</style></head>
<body>
<button type="button" onclick="print()">${escapeHtml(tr("Imprimer"))}</button>
<h1>${title}</h1>
<p>${escapeHtml(`${tr("Periode :")} ${reportDateText(report.from)} - ${reportDateText(report.to)}`)}</p>
<p>${escapeHtml(`${tr("Genere le :")} ${reportDateText(report.generatedAt)}`)}</p>
<table>${summary.join("")}</table>
<section><h2>${escapeHtml(tr("Mouvements de caisse"))}</h2>${movements.length > 0 ? movementTable : `<p>${escapeHtml(tr("Aucun mouvement sur la periode."))}</p>`}</section>
</body>
</html>`;
}
