import { CircleAlert, Info } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import {
  type CatalogImportAnalysis,
  type CatalogImportResult,
  describeImportCreated,
  groupFindingsBySeverity,
} from "./catalogImport";

const TAGS = { error: ds.badge.error, warning: ds.badge.warning, info: ds.badge.neutral };

export function ImportResult({ result }: { result: CatalogImportResult }) {
  return (
    <section role="status" className="rounded-md bg-success/10 p-3 text-sm">
      <h3 className="font-semibold">
        {result.dryRun ? tr("Simulation — rien n’a ete enregistre") : tr("Catalogue importe")}
      </h3>
      <p>{describeImportCreated(result.created)}</p>
      {result.notImported.length > 0 && (
        <ul className="mt-1 list-disc ps-5 text-muted">
          {result.notImported.map((text, index) => (
            <li key={index}>{text}</li>
          ))}
        </ul>
      )}
    </section>
  );
}

export function ImportAnalysis({ analysis }: { analysis: CatalogImportAnalysis }) {
  const summary = () => {
    if (!analysis.ok) return `${analysis.counts.errors} ${tr("point(s) a corriger avant de pouvoir importer.")}`;

    return analysis.findings.length === 0
      ? tr("Catalogue verifie, rien a signaler.")
      : tr("Aucun blocage. Les points ci-dessous sont indicatifs.");
  };

  return (
    <section className="flex flex-col gap-3 text-sm">
      <p role="status" className={cn("font-semibold", !analysis.ok && "text-error")}>
        {summary()}
      </p>
      {groupFindingsBySeverity(analysis).map(({ severity, label, findings }) => {
        const Icon = severity === "info" ? Info : CircleAlert;

        return (
          <div key={severity}>
            <h4 className="mb-1 flex items-center gap-2 font-semibold">
              <Icon aria-hidden size={16} />
              {label} ({findings.length})
            </h4>
            <ul className="flex max-h-60 flex-col gap-1 overflow-y-auto">
              {findings.map(({ code, message, path }, index) => (
                <li key={index} className="rounded-sm border border-border px-3 py-2">
                  <span className={cn(ds.badge.base, TAGS[severity], "me-2 px-1.5 py-0.5")}>{code}</span>
                  {tr(message)}
                  {path && <span className="block text-xs text-muted">{path}</span>}
                </li>
              ))}
            </ul>
          </div>
        );
      })}
    </section>
  );
}
