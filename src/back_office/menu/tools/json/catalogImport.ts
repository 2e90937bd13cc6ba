import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";
import { tr } from "@/i18n";
import type { CatalogImportFile } from "./catalogFile";

export type ImportMode = "merge" | "replace";
export const IMPORT_MODES: ReadonlyArray<{ mode: ImportMode; title: () => string; description: () => string }> = [
  {
    mode: "merge",
    title: () => tr("Completer"),
    description: () =>
      tr("Ajoute ce qui manque et conserve la carte en place. Un article deja present garde son prix."),
  },
  {
    mode: "replace",
    title: () => tr("Remplacer"),
    description: () => tr("Archive la carte actuelle et la remplace par le contenu du fichier."),
  },
];

export interface CatalogImportRequest {
  catalog: CatalogImportFile;
  mode: ImportMode;
  vatRateByCategory?: Record<string, number>;
  defaultVatRate?: number;
  dryRun?: true;
}

export type Severity = "error" | "warning" | "info";
export interface CatalogImportFinding {
  severity: Severity;
  code: string;
  message: string;
  path?: string;
}
export interface CatalogImportAnalysis {
  /** Nothing stands in the way of the import. */
  ok: boolean;
  counts: { errors: number };
  findings: CatalogImportFinding[];
}
export interface CatalogImportResult {
  dryRun: boolean;
  created: { categories: number; products: number; optionGroups: number; formulasAsProducts: number };
  notImported: string[];
  analysis: CatalogImportAnalysis;
}

const TIMEOUT_MS = 60_000;

export async function analyzeCatalogImport(request: CatalogImportRequest): Promise<CatalogImportAnalysis> {
  const { data } = await getClient().post<unknown>(
    "/api/admin/menu/import/analyze",
    { ...request, requireVat: false },
    { timeout: TIMEOUT_MS },
  );

  return asRecord(asRecord(data).data).analysis as CatalogImportAnalysis;
}

/**
 * Under the same `key` it is the same import. A whole menu is too long to be kept in the storage that the sales need:
 * the screen keeps the key.
 */
export async function importCatalog(request: CatalogImportRequest, key?: string): Promise<CatalogImportResult> {
  const { data } = await getClient().post<unknown>("/api/admin/menu/import", request, {
    timeout: TIMEOUT_MS,
    headers: key ? { ours: { "idempotency-key": key } } : {},
  });

  return asRecord(data).data as CatalogImportResult;
}

interface RunConditions {
  catalog: CatalogImportFile | undefined;
  analysis: CatalogImportAnalysis | undefined;
  missingVatCount: number;
  vatRateByCategory: Record<string, number> | undefined;
  defaultVatRate: number | undefined;
  isBusy: boolean;
}

export function canRunCatalogImport({
  catalog,
  analysis,
  missingVatCount,
  vatRateByCategory,
  defaultVatRate,
  isBusy,
}: RunConditions): boolean {
  const isVatKnown = missingVatCount === 0 || defaultVatRate !== undefined || vatRateByCategory !== undefined;
  return !isBusy && catalog !== undefined && analysis?.ok !== false && isVatKnown;
}

const FINDING_SEVERITY_LABELS: ReadonlyArray<readonly [Severity, () => string]> = [
  ["error", () => tr("A corriger")],
  ["warning", () => tr("A verifier")],
  ["info", () => tr("Pour information")],
];

export const groupFindingsBySeverity = (analysis: CatalogImportAnalysis | undefined) =>
  FINDING_SEVERITY_LABELS.map(([severity, label]) => ({
    severity,
    label: label(),
    findings: (analysis?.findings ?? []).filter((finding) => finding.severity === severity),
  })).filter(({ findings }) => findings.length > 0);

export function describeImportCreated({
  categories,
  products,
  optionGroups,
  formulasAsProducts,
}: CatalogImportResult["created"]): string {
  const parts = [
    categories > 0 && `${categories} ${tr("categorie(s)")}`,
    products > 0 && tr("{{p0}} article(s)", { p0: products }),
    optionGroups > 0 && `${optionGroups} ${tr("groupe(s) d'options")}`,
    formulasAsProducts > 0 && tr("{{p0}} formule(s) converties en article", { p0: formulasAsProducts }),
  ].filter(Boolean);

  return parts.join(", ") || tr("Rien a creer");
}
