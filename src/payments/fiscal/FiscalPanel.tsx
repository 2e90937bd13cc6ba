import { CalendarCheck, CalendarDays, Loader2, type LucideIcon, ShieldCheck } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { FiscalChainStatus, FiscalClosing } from "@/core/cash/cashRecords";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { notifStore } from "@/core/notify/notifStore";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatLocalDate } from "@/core/time";
import { currentTime } from "@/core/time/clock";
import { formatAmount, tr, trPlural } from "@/i18n";
import { cn, ds, Panel, POSButton } from "@/ui/kit";
import { closeFiscalMonth, closeFiscalYear, fetchFiscalChainStatus, fetchFiscalClosings } from "./fiscalClosings";

/** Runs one request at a time, and says when it failed. */
function useRequest(work: () => Promise<void>, describe: (error: unknown) => string) {
  const [isRunning, setRunning] = useState(false);

  const run = async () => {
    setRunning(true);

    try {
      await work();
    } catch (error) {
      notifStore.getState().addNotif(describe(error), "error");
    } finally {
      setRunning(false);
    }
  };

  return { isRunning, run };
}

interface ActionProps {
  label: string;
  busyLabel?: string;
  request: ReturnType<typeof useRequest>;
}

const Action = ({ label, busyLabel = label, request: { isRunning, run } }: ActionProps) => (
  <POSButton variant="secondary" disabled={isRunning} onClick={() => void run()} className="h-12 px-3 text-sm">
    {isRunning && <Loader2 aria-hidden size={18} className="animate-spin" />}
    {isRunning ? busyLabel : label}
  </POSButton>
);

const Card = ({
  icon: Icon,
  title,
  text,
  children,
}: {
  icon: LucideIcon;
  title: string;
  text: string;
  children: ReactNode;
}) => (
  <Panel as="section" className="flex flex-col gap-3">
    <h3 className="flex items-center gap-2 font-semibold text-main">
      <Icon aria-hidden size={20} className="shrink-0 text-action-text" />
      {title}
    </h3>
    <p className="flex-1 text-sm text-muted">{text}</p>
    {children}
  </Panel>
);

function ChainResult({ status: { valid, totalOrders, brokenAt } }: { status: FiscalChainStatus }) {
  return (
    <div
      role="status"
      className={cn("rounded-md p-3 text-sm", valid ? "bg-success/10 text-success" : "bg-error/10 text-error")}
    >
      <p className="font-bold">{valid ? tr("Chaîne intègre") : tr("Chaîne corrompue")}</p>
      <p className="text-main">{trPlural(totalOrders, "{{n}} commande vérifiée", "{{n}} commandes vérifiées")}</p>
      {brokenAt && (
        <p className="text-error">
          {tr("Rupture détectée à la commande :")} <strong className="break-words">{brokenAt}</strong>
        </p>
      )}
    </div>
  );
}

const Closings = ({ title, closings }: { title: string; closings: readonly FiscalClosing[] }) =>
  closings.length > 0 && (
    <section>
      <h4 className={cn(ds.text.eyebrow, "mt-4")}>{title}</h4>
      <ul className="mt-1 max-h-96 divide-y divide-border overflow-y-auto text-sm">
        {closings.map(({ id, date, year, month, orderCount, totalTTC, closingHash }) => (
          <li key={id} className="flex items-center justify-between gap-3 py-2">
            <span>
              <span className="font-semibold tabular-nums text-main">
                {date ?? `${year}-${String(month).padStart(2, "0")}`}
              </span>{" "}
              <span className="text-muted">{tr("{{p0}} cmd", { p0: orderCount })}</span>
            </span>
            <span className="text-end">
              <span className="block font-semibold tabular-nums text-main">{formatAmount(totalTTC)}</span>
              <span className="font-mono text-xs text-muted">{closingHash.slice(0, 12)}...</span>
            </span>
          </li>
        ))}
      </ul>
    </section>
  );

const thisMonth = (): string => formatLocalDate(currentTime()).slice(0, 7);

/** Whether the books are as they were written, and their monthly and yearly closings. */
export function FiscalPanel() {
  const [status, setStatus] = useState<FiscalChainStatus>();
  const [closings, setClosings] = useState<{ daily: FiscalClosing[]; monthly: FiscalClosing[] }>({
    daily: [],
    monthly: [],
  });
  const [month, setMonth] = useState(thisMonth);
  const [year, setYear] = useState(() => thisMonth().slice(0, 4));
  const { addNotif } = notifStore.getState();
  const { can } = usePermissions();

  const check = useRequest(
    async () => setStatus(await fetchFiscalChainStatus()),
    () => tr("Erreur verification chaine"),
  );
  const history = useRequest(
    async () => setClosings(await fetchFiscalClosings()),
    (error) => apiErrorMessage(error, tr("Erreur chargement clotures")),
  );
  const monthly = useRequest(
    async () => {
      const [ofYear, ofMonth] = month.split("-").map((part) => Number.parseInt(part, 10));
      await closeFiscalMonth(ofYear ?? Number.NaN, ofMonth ?? Number.NaN);
      addNotif(tr("Cloture mensuelle {{p0}} executee", { p0: month }), "success");
      void history.run();
    },
    (error) => apiErrorMessage(error, tr("Erreur cloture mensuelle")),
  );
  const annual = useRequest(
    async () => {
      await closeFiscalYear(Number.parseInt(year, 10));
      addNotif(tr("Cloture annuelle {{p0}} executee", { p0: year }), "success");
    },
    (error) => apiErrorMessage(error, tr("Erreur cloture annuelle")),
  );

  const isEmpty = closings.daily.length === 0 && closings.monthly.length === 0;

  return (
    <div className="flex flex-col gap-4 text-main">
      <p className="rounded-lg bg-info-solid/10 px-4 py-3 text-sm text-info">
        <strong>{tr("Conformité NF525")}</strong>{" "}
        {tr("· chaque commande est chaînée par un hash SHA-256. Les clôtures mensuelle et annuelle sont obligatoires.")}
      </p>
      <div className="grid gap-4 lg:grid-cols-3">
        <Card
          icon={ShieldCheck}
          title={tr("Vérification intégrité NF525")}
          text={tr(
            "Vérifie que la chaîne de hash SHA-256 est intacte. Aucune commande ne doit avoir été altérée ou supprimée.",
          )}
        >
          <Action label={tr("Vérifier la chaîne de hash")} busyLabel={tr("Vérification...")} request={check} />
          {status && <ChainResult status={status} />}
        </Card>
        {can("close_cash_session") && (
          <>
            <Card
              icon={CalendarDays}
              title={tr("Clôture mensuelle")}
              text={tr(
                "Agrège les clôtures journalières du mois et génère un hash chaîné. Obligatoire pour la conformité NF525.",
              )}
            >
              <input
                type="month"
                // Firefox and Safari on a computer have a plain text field in its place.
                placeholder={tr("AAAA-MM")}
                aria-label={tr("Mois à clôturer")}
                value={month}
                onChange={(event) => setMonth(event.target.value)}
                className={cn(ds.form.input, "h-12")}
              />
              <Action label={tr("Exécuter la clôture")} busyLabel={tr("Clôture...")} request={monthly} />
            </Card>
            <Card
              icon={CalendarCheck}
              title={tr("Clôture annuelle")}
              text={tr(
                "Agrège les clôtures mensuelles de l'année. Génère un rapport annuel avec hash chaîné pour la DGFIP.",
              )}
            >
              <input
                type="number"
                min={2024}
                max={2030}
                aria-label={tr("Année à clôturer")}
                value={year}
                onChange={(event) => setYear(event.target.value)}
                className={cn(ds.form.input, "h-12")}
              />
              <Action label={tr("Exécuter la clôture annuelle")} busyLabel={tr("Clôture...")} request={annual} />
            </Card>
          </>
        )}
      </div>
      <Panel as="section">
        <div className="flex flex-wrap items-center justify-between gap-3">
          <div>
            <h3 className="font-semibold">{tr("Historique des clôtures")}</h3>
            {isEmpty && !history.isRunning && (
              <p className="text-sm text-muted">{tr("Cliquez « Charger » pour voir l'historique")}</p>
            )}
          </div>
          <Action label={tr("Charger")} request={history} />
        </div>
        <Closings title={tr("Clotures journalieres")} closings={closings.daily} />
        <Closings title={tr("Clotures mensuelles")} closings={closings.monthly} />
      </Panel>
    </div>
  );
}
