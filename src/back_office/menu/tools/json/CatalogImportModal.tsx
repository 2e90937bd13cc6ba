import { FileJson, X } from "lucide-react";
import { type ChangeEvent, type DragEvent, useId, useState } from "react";
import { parseRate } from "@/back_office/shared/catalogue/prices";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { useSentOnce } from "@/back_office/shared/useSentOnce";
import { reportError } from "@/core/errors/reportError";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import {
  type CatalogCategory,
  type CatalogImportFile,
  catalogSummaryText,
  countMissingVat,
  flattenCatalogCategories,
  parseCatalogFile,
  parseVatRatesByCategory,
  sellsNothing,
} from "./catalogFile";
import {
  analyzeCatalogImport,
  canRunCatalogImport,
  type CatalogImportAnalysis,
  type CatalogImportRequest,
  type CatalogImportResult,
  importCatalog,
  type ImportMode,
  IMPORT_MODES,
} from "./catalogImport";
import { ImportAnalysis, ImportResult } from "./ImportFindings";

const MAX_BYTES = 10 * 1024 * 1024;

function CatalogChooser({
  pasted,
  onPaste,
  onText,
  onFile,
}: {
  pasted: string;
  onPaste: (text: string) => void;
  onText: (text: string) => void;
  onFile: (file: File) => void;
}) {
  const id = useId();
  const [isDragging, setDragging] = useState(false);

  const onDrop = (event: DragEvent) => {
    event.preventDefault();
    setDragging(false);
    const file = event.dataTransfer.files[0];
    if (file) onFile(file);
  };

  const onChoice = (event: ChangeEvent<HTMLInputElement>) => {
    const file = event.target.files?.[0];
    event.target.value = "";
    if (file) onFile(file);
  };

  return (
    <>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- the button does the same */}
      <section
        aria-label={tr("Aucun catalogue charge")}
        onDragOver={(event) => {
          event.preventDefault();
          setDragging(true);
        }}
        onDragLeave={() => setDragging(false)}
        onDrop={onDrop}
        className={cn(
          "flex flex-col items-center gap-2 rounded-md border border-dashed px-4 py-8 text-center",
          isDragging ? "border-action-text bg-action/12" : "border-light",
        )}
      >
        <FileJson aria-hidden size={36} className="text-muted" />
        <p className="font-semibold">{tr("Aucun catalogue charge")}</p>
        <p className="max-w-prose text-sm text-muted">
          {tr(
            "Depose un fichier .json exporte depuis un autre logiciel, ou colle son contenu, pour reprendre la carte sans la ressaisir.",
          )}
        </p>
        <label
          htmlFor={`${id}file`}
          className={cn(
            ds.button.base,
            ds.button.secondary,
            "h-11 cursor-pointer px-4 text-sm focus-within:ring-2 focus-within:ring-action",
          )}
        >
          {tr("Choisir un fichier")}
          <input id={`${id}file`} type="file" accept="application/json,.json" onChange={onChoice} className="sr-only" />
        </label>
      </section>
      <div>
        <label htmlFor={`${id}text`} className={cn(ds.form.label, "mb-1.5 block")}>
          {tr("Ou coller le contenu du catalogue")}
        </label>
        <textarea
          id={`${id}text`}
          rows={4}
          spellCheck={false}
          value={pasted}
          onChange={(event) => onPaste(event.target.value)}
          placeholder='{ "version": 1, "categories": [ ... ] }'
          className={cn(ds.textarea, "w-full font-mono")}
        />
        <POSButton variant="secondary" disabled={pasted.trim() === ""} onClick={() => onText(pasted)} className="mt-2">
          {tr("Charger")}
        </POSButton>
      </div>
    </>
  );
}

interface VatFormProps {
  categories: readonly CatalogCategory[];
  rates: Readonly<Record<string, string>>;
  onRates: (rates: Record<string, string>) => void;
  defaultRate: string;
  onDefaultRate: (rate: string) => void;
}

const RateField = ({
  label,
  ...field
}: {
  label: string;
  value: string;
  placeholder: string;
  onChange: (text: string) => void;
}) => (
  <span className="flex shrink-0 items-center gap-1 text-sm">
    <input
      inputMode="decimal"
      aria-label={label}
      value={field.value}
      placeholder={field.placeholder}
      onChange={(event) => field.onChange(event.target.value)}
      className={cn(ds.form.input, "w-20 tabular-nums")}
    />
    %
  </span>
);

function VatForm({ categories, rates, onRates, defaultRate, onDefaultRate }: VatFormProps) {
  return (
    <section
      aria-label={tr("Taux de TVA")}
      className="flex flex-col gap-2 rounded-md border border-warning-solid/40 bg-warning-solid/10 p-3"
    >
      <h3 className={ds.text.sectionTitle}>{tr("Taux de TVA")}</h3>
      <p className="text-sm">
        {countMissingVat(categories)}{" "}
        {tr(
          "article(s) du fichier n'ont pas de TVA. Renseigne un taux par categorie, ou un taux applique a tout le reste.",
        )}
      </p>
      <div className="flex items-center justify-between gap-3 text-sm font-semibold">
        {tr("Taux par defaut")}
        <RateField label={tr("Taux par defaut")} value={defaultRate} placeholder="10" onChange={onDefaultRate} />
      </div>
      {categories
        .filter(({ missingVatCount }) => missingVatCount > 0)
        .map(({ name, path, itemCount, missingVatCount }, index) => (
          <div key={index} className="flex items-center justify-between gap-3 text-sm">
            <span className="min-w-0">
              <span className="block break-words">{path}</span>
              <span className="text-xs text-muted">
                {missingVatCount} {tr("sans TVA sur")} {itemCount}
              </span>
            </span>
            <RateField
              label={`${tr("Taux de TVA")} : ${path}`}
              value={rates[name] ?? ""}
              placeholder="—"
              onChange={(text) => onRates({ ...rates, [name]: text })}
            />
          </div>
        ))}
    </section>
  );
}

/** A whole menu out of another till. */
export function CatalogImportModal({ onClose, onDone }: { onClose: () => void; onDone: () => void }) {
  const { confirm, dialog } = useAdminConfirm();
  const importOnce = useSentOnce(importCatalog);
  const [catalog, setCatalog] = useState<CatalogImportFile>();
  const [error, setError] = useState("");
  const [pasted, setPasted] = useState("");
  const [mode, setMode] = useState<ImportMode>("merge");
  const [rates, setRates] = useState<Record<string, string>>({});
  const [defaultRate, setDefaultRate] = useState("");
  const [analysis, setAnalysis] = useState<CatalogImportAnalysis>();
  const [result, setResult] = useState<CatalogImportResult>();
  const [isBusy, setBusy] = useState(false);
  const categories = catalog ? flattenCatalogCategories(catalog.categories) : [];
  const missingVatCount = countMissingVat(categories);
  const vatRateByCategory = parseVatRatesByCategory(rates);
  const defaultVatRate = parseRate(defaultRate);
  const isEmptyMenu = mode === "replace" && catalog !== undefined && sellsNothing(catalog);
  const canRun =
    !isEmptyMenu &&
    canRunCatalogImport({ catalog, analysis, missingVatCount, vatRateByCategory, defaultVatRate, isBusy });
  const problem = isEmptyMenu
    ? tr("Il n'y a aucun article dans les categories de ce fichier (champ « items »).")
    : error;

  const forget = () => {
    setAnalysis(undefined);
    setResult(undefined);
  };

  const load = (text: string) => {
    const parsed = parseCatalogFile(text);
    if (!parsed.ok) return setError(parsed.error);

    setCatalog(parsed.catalog);
    forget();
    setRates({});
    setError("");
  };

  const loadFile = async (file: File) => {
    if (file.size > MAX_BYTES) return setError(tr("Fichier trop volumineux (10 Mo maximum)."));

    try {
      load(await file.text());
    } catch (failure) {
      reportError("catalog-import:read-file", failure);
      setError(tr("Impossible de lire ce fichier."));
    }
  };

  const request = (of: CatalogImportFile): CatalogImportRequest => ({
    catalog: of,
    mode,
    ...(vatRateByCategory ? { vatRateByCategory } : {}),
    ...(defaultVatRate === undefined ? {} : { defaultVatRate }),
  });

  const run = async (work: (of: CatalogImportFile) => Promise<void>, context: string, fallback: string) => {
    if (!catalog) return;
    setBusy(true);

    try {
      await work(catalog);
    } catch (failure) {
      reportError(context, failure);
      toast(apiErrorMessage(failure, fallback), "error");
    } finally {
      setBusy(false);
    }
  };

  const verify = () =>
    run(
      async (of) => {
        setResult(undefined);
        setAnalysis(await analyzeCatalogImport(request(of)));
      },
      "catalog-import:analyze",
      tr("Verification impossible"),
    );

  const show = (next: CatalogImportResult) => {
    setResult(next);
    setAnalysis(next.analysis);
  };

  const simulate = () =>
    run(
      async (of) => show(await importCatalog({ ...request(of), dryRun: true })),
      "catalog-import:dry-run",
      tr("Simulation impossible"),
    );

  const runImport = async () => {
    const question = tr(
      "Toute la carte actuelle sera archivee et remplacee par le contenu du fichier. Les commandes passees ne sont pas affectees.",
    );

    const answers = { confirm: tr("Remplacer la carte") };
    if (mode === "replace" && !(await confirm(tr("Remplacer la carte ?"), question, "danger", answers))) return;
    await run(
      async (of) => {
        show(await importOnce(request(of)));
        toast(tr("Catalogue importe"), "success");
        onDone();
      },
      "catalog-import:run",
      tr("Import impossible"),
    );
  };

  return (
    <ModalShell title={tr("Importer un catalogue")} onClose={onClose} maxWidth="max-w-2xl">
      <div className="flex flex-col gap-4">
        {!catalog && (
          <CatalogChooser pasted={pasted} onPaste={setPasted} onText={load} onFile={(file) => void loadFile(file)} />
        )}
        {catalog && (
          <>
            <div className="flex items-center gap-2 rounded-md bg-surface-2 ps-3 text-sm">
              <p className="min-w-0 flex-1 py-2 font-semibold">
                {catalogSummaryText(catalog, categories)}
                {catalog.source && (
                  <span className="block font-normal text-muted">
                    {tr("Provenance :")} {catalog.source}
                  </span>
                )}
              </p>
              <button
                type="button"
                title={tr("Retirer ce catalogue")}
                aria-label={tr("Retirer ce catalogue")}
                disabled={isBusy}
                onClick={() => {
                  setCatalog(undefined);
                  forget();
                  setPasted("");
                }}
                className={ds.iconButton}
              >
                <X aria-hidden size={18} />
              </button>
            </div>
            <div role="group" aria-label={tr("Que faire de la carte actuelle ?")}>
              <p className={cn(ds.text.sectionTitle, "mb-2")}>{tr("Que faire de la carte actuelle ?")}</p>
              <div className="grid gap-2 sm:grid-cols-2">
                {IMPORT_MODES.map(({ mode: each, title, description }) => (
                  <button
                    key={each}
                    type="button"
                    aria-pressed={each === mode}
                    disabled={isBusy}
                    onClick={() => setMode(each)}
                    className={cn(
                      "focus-halo rounded-md border p-3 text-start",
                      each === mode ? "border-action-text bg-action/12" : "border-border can-hover:bg-surface-2",
                    )}
                  >
                    <span className="block font-semibold">{title()}</span>
                    <span className="block text-sm text-muted">{description()}</span>
                  </button>
                ))}
              </div>
              {mode === "replace" && (
                <p className="mt-2 rounded-md bg-warning-solid/15 px-3 py-2 text-sm text-warning">
                  {tr(
                    "Remplacer archive toute la carte actuelle : les articles existants sont retires de la vente (les commandes passees les conservent). Les articles du fichier deviennent la nouvelle carte.",
                  )}
                </p>
              )}
            </div>
            {missingVatCount > 0 && (
              <VatForm
                categories={categories}
                rates={rates}
                onRates={setRates}
                defaultRate={defaultRate}
                onDefaultRate={setDefaultRate}
              />
            )}
            <div className="flex flex-wrap gap-2">
              <POSButton variant="secondary" disabled={isBusy} onClick={() => void verify()}>
                {isBusy ? tr("En cours...") : tr("Verifier")}
              </POSButton>
              <POSButton variant="secondary" disabled={!canRun} onClick={() => void simulate()}>
                {isBusy ? tr("En cours...") : tr("Simuler")}
              </POSButton>
              <POSButton disabled={!canRun} onClick={() => void runImport()}>
                {isBusy ? tr("En cours...") : tr("Importer")}
              </POSButton>
            </div>
            {result && <ImportResult result={result} />}
            {analysis && <ImportAnalysis analysis={analysis} />}
          </>
        )}
        {problem && (
          <p role="alert" className="rounded-md border border-error/20 bg-error/10 px-3 py-2 text-sm text-error">
            {problem}
          </p>
        )}
      </div>
      {dialog}
    </ModalShell>
  );
}
