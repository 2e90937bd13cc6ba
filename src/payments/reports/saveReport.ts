import type { PeriodReport } from "@/core/cash/reports";
import { getClient } from "@/core/http/client";
import { saveOrShareFile } from "@/core/platform/saveOrShareFile";
import { type ReportFormat, reportCsv, reportFileName, reportHtml, reportSheets } from "./reportExport";

const XLSX_TYPE = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";

/** Makes the file of a report and hands it to the person. A spreadsheet is laid out here and written by the server. */
export async function saveReport(
  report: PeriodReport,
  start: string,
  end: string,
  format: ReportFormat,
): Promise<void> {
  const name = reportFileName(report, start, end, format);
  if (format === "csv") return saveOrShareFile(name, reportCsv(report));
  if (format === "html") return saveOrShareFile(name, reportHtml(report), "text/html");

  const { data } = await getClient().post<ArrayBuffer>(
    "/api/admin/exports/xlsx",
    { fileName: name.replace(/\.xlsx$/, ""), sheets: reportSheets(report) },
    { responseType: "arraybuffer" },
  );

  await saveOrShareFile(name, data, XLSX_TYPE);
}
