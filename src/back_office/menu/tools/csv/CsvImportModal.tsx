import { CircleCheckBig, FileSpreadsheet } from "lucide-react";
import { type ChangeEvent, useId, useMemo, useState } from "react";
import { DEFAULT_MENU_SETTINGS, useMenuVatSettings } from "@/back_office/shared/catalogue/menuSettings";
import { ProgressBar } from "@/back_office/shared/ProgressBar";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { shortAmount, tr, trPlural } from "@/i18n";
import { alcoholRateOf } from "@/pricing/vatCountries";
import { ModalShell } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { table, tableFrame } from "@/ui/tables/tableStyles";
import { indexCatalogue } from "../catalogueIndex";
import { type CsvImportResult, importMenuRows } from "./importMenuRows";
import { type CsvMenuRow, decodeText, parseMenuCsv } from "./parseMenuCsv";
import { rowVatRates } from "./rowVatRates";

const PREVIEW_ROWS = 20;

const EXAMPLE = `categorie;nom;description;prix;tva
Burgers;Burger Classic;Steak, salade, tomate;9.90;10
Burgers;Cheese Burger;Steak, cheddar;10.90;10
Boissons;Cola 33cl;;3.50;5.5
Desserts;Tiramisu;Maison;6.50;10`;

type Rates = ReadonlyArray<number | undefined>;

/** Nothing shows later at which rate a glass of wine is taxed: it is said beside the button that imports it. */
function MissingVat({ rates, alcoholRate }: { rates: Rates; alcoholRate: number }) {
  const lower = rates.filter((rate) => rate !== undefined && rate !== alcoholRate);
  if (lower.length === 0) return null;

  return (
    <div className="min-w-60 flex-[99] text-sm text-warning">
      <p className="font-semibold">
        {trPlural(
          lower.length,
          "{{n}} article sans TVA sera taxé à {{p0}} %.",
          "{{n}} articles sans TVA seront taxés à {{p0}} %.",
          { p0: [...new Set(lower)].join(" / ") },
        )}
      </p>
      <p>{tr("Vin, bière, alcool : {{p0}} % dans la colonne tva.", { p0: alcoholRate })}</p>
    </div>
  );
}

function Preview({ rows, rates }: { rows: readonly CsvMenuRow[]; rates: Rates }) {
  return (
    <div>
      <p className="mb-2 text-sm font-semibold">
        {trPlural(rows.length, "{{n}} produit detecte", "{{n}} produits detectes")}
      </p>
      <div className={tableFrame}>
        <table className={table}>
          <thead>
            <tr>
              <th>{tr("Categorie")}</th>
              <th>{tr("Nom")}</th>
              <th>{tr("Prix")}</th>
              <th>{tr("TVA")}</th>
            </tr>
          </thead>
          <tbody>
            {rows.slice(0, PREVIEW_ROWS).map((row, index) => (
              <tr key={index}>
                <td>{row.category}</td>
                <td>{row.name}</td>
                <td className="tabular-nums">{shortAmount(row.price)}</td>
                <td className="tabular-nums">{rates[index] ?? "—"}%</td>
              </tr>
            ))}
            {rows.length > PREVIEW_ROWS && (
              <tr>
                <td colSpan={4} className="text-muted">
                  {tr("... et")} {rows.length - PREVIEW_ROWS} {tr("de plus")}
                </td>
              </tr>
            )}
          </tbody>
        </table>
      </div>
    </div>
  );
}

const ResultView = ({ result: { categories, products, existing, failed } }: { result: CsvImportResult }) => (
  <div role="status" className="flex flex-col items-center gap-2 py-6 text-center">
    <CircleCheckBig aria-hidden size={48} className="text-success" />
    <p className={ds.text.dialogTitle}>{tr("Import termine !")}</p>
    <p className="text-muted">
      {trPlural(categories, "{{n}} categorie creee,", "{{n}} categories creees,")}{" "}
      {trPlural(products, "{{n}} produit importe", "{{n}} produits importes")}
      {existing > 0 && `, ${existing} ${tr("deja presents")}`}
      {failed > 0 && tr(", {{p0}} en erreur", { p0: failed })}
    </p>
    {/* The list before it showed the prices of the file. */}
    {existing > 0 && <p className="text-muted">{tr("Un article deja present garde son prix et sa TVA.")}</p>}
  </div>
);

/** A whole list of products out of a spreadsheet. */
export function CsvImportModal({ onClose, onDone }: { onClose: () => void; onDone: () => void }) {
  const id = useId();
  const [rows, setRows] = useState<CsvMenuRow[]>([]);
  const [fileName, setFileName] = useState("");
  const [error, setError] = useState("");
  const [isBusy, setBusy] = useState(false);
  const [done, setDone] = useState(0);
  const [result, setResult] = useState<CsvImportResult>();
  const settings = useMenuVatSettings();
  const { value: menu } = useLoaded("menu", indexCatalogue);
  const rates = useMemo(
    () => rowVatRates(rows, menu).map((rate) => rate ?? settings?.defaultVatRate),
    [rows, menu, settings],
  );

  /** It keeps its price and its VAT. */
  const isThere = ({ category, name }: CsvMenuRow) => menu?.hasProduct(menu.categoryId(category) ?? "", name);

  const chooseFile = async (event: ChangeEvent<HTMLInputElement>) => {
    const file = event.target.files?.[0];
    event.target.value = "";
    if (!file) return;

    setFileName(file.name);
    setError("");
    const read = parseMenuCsv(decodeText(await file.arrayBuffer()));
    setRows(read.rows);

    if (read.rows.length === 0)
      setError(
        tr(
          "Fichier invalide. Colonnes requises : nom (ou name), prix (ou price). Optionnel : categorie, description, tva.",
        ),
      );
    else if (read.skipped > 0) {
      const plural = read.skipped > 1 ? "s" : "";
      setError(
        tr("{{p0}} ligne{{p1}} ignoree{{p2}} (prix ou TVA illisible).", { p0: read.skipped, p1: plural, p2: plural }),
      );
    }
  };

  const runImport = async () => {
    setBusy(true);
    setError("");

    try {
      const imported = await importMenuRows(rows, setDone);
      setResult(imported);
      toast(trPlural(imported.products, "{{n}} produit importe", "{{n}} produits importes"), "success");
    } catch (failure) {
      setError(apiErrorMessage(failure, tr("Erreur lors de l'import")));
    } finally {
      setBusy(false);
      // However the dialog is closed, and also when it broke off: what was made by then is on the menu.
      onDone();
    }
  };

  return (
    <ModalShell
      title={tr("Importer un menu (CSV)")}
      onClose={onClose}
      maxWidth="max-w-2xl"
      footer={
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
          {!isBusy && !result && (
            <MissingVat
              rates={rows.flatMap((row, place) => (row.vatRate === undefined && !isThere(row) ? [rates[place]] : []))}
              alcoholRate={alcoholRateOf(settings ?? DEFAULT_MENU_SETTINGS)}
            />
          )}
          <div className={cn(ds.dialogActions, "grow")}>
            {isBusy && (
              <ProgressBar
                label={tr("Import en cours...")}
                value={done}
                max={rows.length}
                className="min-w-32 flex-1 self-center"
              />
            )}
            {result ? (
              <POSButton onClick={onClose}>{tr("Fermer")}</POSButton>
            ) : (
              <>
                <POSButton variant="secondary" onClick={onClose}>
                  {tr("Annuler")}
                </POSButton>
                <POSButton disabled={rows.length === 0 || isBusy} onClick={() => void runImport()}>
                  {isBusy
                    ? tr("Import en cours...")
                    : trPlural(rows.length, "Importer {{n}} produit", "Importer {{n}} produits")}
                </POSButton>
              </>
            )}
          </div>
        </div>
      }
    >
      {result ? (
        <ResultView result={result} />
      ) : (
        <div className="flex flex-col gap-4">
          <label
            htmlFor={`${id}file`}
            className="flex cursor-pointer flex-col items-center gap-1 rounded-md border border-dashed border-light px-4 py-6 text-center focus-within:border-action-text can-hover:bg-surface-2"
          >
            <FileSpreadsheet aria-hidden size={32} className="text-muted" />
            <span className="font-semibold break-all">{fileName || tr("Cliquer pour choisir un fichier CSV")}</span>
            <span className="text-sm text-muted">
              {tr("Colonnes : nom, prix, categorie (optionnel), description (optionnel), tva (optionnel)")}
            </span>
            <input
              id={`${id}file`}
              type="file"
              accept=".csv,.tsv,.txt"
              disabled={isBusy}
              onChange={(event) => void chooseFile(event)}
              className="sr-only"
            />
          </label>
          <div className="rounded-md bg-surface-2 p-3">
            <p className="mb-1 text-sm font-semibold">{tr("Exemple de format CSV :")}</p>
            <pre dir="ltr" className="overflow-x-auto text-start text-xs text-muted">
              {EXAMPLE}
            </pre>
          </div>
          {/* Under the list, nobody would see how many dishes are missing from it. */}
          {error && (
            <p
              role="alert"
              className={cn(
                "rounded-md border px-3 py-2 text-sm",
                rows.length > 0
                  ? "border-warning-solid/40 bg-warning-solid/10 text-warning"
                  : "border-error/20 bg-error/10 text-error",
              )}
            >
              {error}
            </p>
          )}
          {rows.length > 0 && <Preview rows={rows} rates={rates} />}
        </div>
      )}
    </ModalShell>
  );
}
