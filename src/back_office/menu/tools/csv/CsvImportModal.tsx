import { CircleCheckBig, FileSpreadsheet } from "lucide-react";
import { type ChangeEvent, useId, useMemo, useState } from "react";
import { useMenuVatSettings } from "@/back_office/shared/catalogue/menuSettings";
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

/** Nothing shows later at which rate a glass of wine is taxed: what the file leaves open is said before the import. */
function MissingVat({ rates, country }: { rates: ReadonlyArray<number | undefined>; country: string | undefined }) {
  const counts = new Map<number | undefined, number>();
  for (const rate of rates) counts.set(rate, (counts.get(rate) ?? 0) + 1);
  const alcoholRate = alcoholRateOf(country);

  return (
    <div className="mb-2 rounded-md border border-warning-solid/40 bg-warning-solid/10 px-3 py-2 text-sm text-warning">
      {[...counts].map(([rate, count]) => (
        <p key={String(rate)}>
          {trPlural(
            count,
            "{{n}} article sans TVA dans le fichier : {{p0}} %",
            "{{n}} articles sans TVA dans le fichier : {{p0}} %",
            { p0: rate ?? "—" },
          )}
        </p>
      ))}
      {rates.some((rate) => rate !== alcoholRate) && (
        <p>{tr("L'alcool est à {{p0}} % : à indiquer dans la colonne tva.", { p0: alcoholRate })}</p>
      )}
    </div>
  );
}

function Preview({ rows }: { rows: readonly CsvMenuRow[] }) {
  const settings = useMenuVatSettings();
  const { value: menu } = useLoaded("menu", indexCatalogue);
  const known = useMemo(() => rowVatRates(rows, menu), [rows, menu]);
  const rates = known.map((rate) => rate ?? settings?.defaultVatRate);
  const missing = rates.filter((_rate, place) => rows[place]?.vatRate === undefined);

  return (
    <div>
      <p className="mb-2 text-sm font-semibold">
        {trPlural(rows.length, "{{n}} produit detecte", "{{n}} produits detectes")}
      </p>
      {missing.length > 0 && <MissingVat rates={missing} country={settings?.country} />}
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
    {existing > 0 && <p className="text-muted">{tr("Un article deja present garde son prix.")}</p>}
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
    }
  };

  const finish = () => {
    onDone();
    onClose();
  };

  return (
    <ModalShell
      title={tr("Importer un menu (CSV)")}
      onClose={onClose}
      maxWidth="max-w-2xl"
      footer={
        <div className={ds.dialogActions}>
          {isBusy && (
            <ProgressBar
              label={tr("Import en cours...")}
              value={done}
              max={rows.length}
              className="min-w-32 flex-1 self-center"
            />
          )}
          {result ? (
            <POSButton onClick={finish}>{tr("Fermer")}</POSButton>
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
          {rows.length > 0 && <Preview rows={rows} />}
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
        </div>
      )}
    </ModalShell>
  );
}
