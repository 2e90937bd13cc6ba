import { useEffect } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { fetchCashMovements, fetchXReport, listCashClosures, onCashMovement } from "@/core/cash/cashService";
import type { CashMovement, PeriodReport } from "@/core/cash/reports";
import { toNumber } from "@/core/lib/json";
import { round2 } from "@/core/lib/money";
import { usePermissions } from "@/core/permissions/usePermissions";
import { formatDayAndTime, formatMoney, formatTime, tr, trPlural } from "@/i18n";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { formatMovementReason } from "@/payments/session/cashTexts";
import { cn, ds, EmptyState } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { type Loaded, useLoaded } from "@/ui/page/useLoaded";
import { kpiGrid, SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { SalesTable } from "@/ui/tables/SalesTable";
import { formatSignedAmount } from "./signedAmount";

const SHOWN_CLOSURES = 8;

/** An empty list that could not be read says so: "nothing" would be taken for the truth. */
const EmptyList = ({ error, text }: { error: unknown; text: string }) => (
  <EmptyState compact title={error ? loadFailureText(error) : text} className={cn(Boolean(error) && "text-error")} />
);

function Movements({ answer }: { answer: Pick<Loaded<CashMovement[]>, "value" | "error" | "isLoading"> }) {
  const movements = answer.value ?? [];

  return (
    <section>
      <h2 className="mb-1 flex flex-wrap items-baseline justify-between gap-2">
        <span className={ds.text.sectionTitle}>{tr("Mouvements d'espèces · session en cours")}</span>
        <span className="text-sm text-muted">{trPlural(movements.length, "{{n}} mouvement", "{{n}} mouvements")}</span>
      </h2>
      <div className="rounded-lg border border-border bg-surface">
        {movements.length === 0 && <EmptyList error={answer.error} text={tr("Aucun mouvement sur cette session.")} />}
        <ul className="divide-y divide-border">
          {movements.map(({ id, createdAt, reason, type, amount }) => (
            <li key={id} className="flex items-center gap-3 px-4 py-3 text-sm">
              <span className="tabular-nums text-muted">{formatTime(createdAt)}</span>
              <span className="min-w-0 flex-1 break-words">{formatMovementReason(reason)}</span>
              <span
                dir="ltr"
                className={cn("font-semibold tabular-nums", type === "IN" ? "text-success" : "text-error")}
              >
                {formatSignedAmount(type === "IN" ? amount : -amount)}
              </span>
            </li>
          ))}
        </ul>
      </div>
    </section>
  );
}

const periodText = ({ openedAt, closedAt, to }: PeriodReport): string =>
  `${formatDayAndTime(openedAt)} → ${formatTime(closedAt ?? to)}`;

function differenceClass(difference: number): string {
  if (difference < 0) return "text-error";
  return difference > 0 ? "text-warning" : "";
}

function PreviousSessions({ answer }: { answer: Loaded<PeriodReport[]> }) {
  const navigate = useNavigate();
  const closures = (answer.value ?? []).slice(0, SHOWN_CLOSURES);

  return (
    <section>
      <div className="flex items-center justify-between gap-2">
        <h2 className={ds.text.sectionTitle}>{tr("Sessions précédentes")}</h2>
        <button
          type="button"
          onClick={() => void navigate("/cash-reports")}
          className="focus-halo h-11 rounded-sm px-2 text-sm font-semibold text-link"
        >
          {tr("Rapports X/Z ›")}
        </button>
      </div>
      {closures.length === 0 ? (
        <div className="rounded-lg border border-border bg-surface">
          <EmptyList error={answer.error} text={tr("Aucune session clôturée.")} />
        </div>
      ) : (
        <SalesTable heads={[tr("Z"), tr("Période"), tr("CA TTC"), tr("Écart")]}>
          {closures.map((closure, index) => {
            const difference = toNumber(closure.cashDifference);

            return (
              <tr key={closure.closureId ?? index} className="whitespace-nowrap tabular-nums">
                <td>#{closure.zNumber ?? "—"}</td>
                <td className="max-sm:whitespace-normal">{periodText(closure)}</td>
                <td className="font-semibold">{formatMoney(closure.totalRevenue)}</td>
                <td dir="ltr" className={differenceClass(difference)}>
                  {formatSignedAmount(difference)}
                </td>
              </tr>
            );
          })}
        </SalesTable>
      )}
    </section>
  );
}

/** The cash of the open session, and how the last ones ended. */
export function CashMovementsTab() {
  const session = useStore(cashSessionStore, (state) => state.session);
  const openedAt = session?.isOpen ? session.openedAt : "";
  const question = `${openedAt} ${session?.serverSessionId ?? ""}`;
  const x = useLoaded(question, async () =>
    openedAt ? (await fetchXReport(openedAt, session?.serverSessionId)).xReport : undefined,
  );
  const movements = useLoaded(question, async () => (openedAt ? (await fetchCashMovements(openedAt)).movements : []));
  const { reload: countAgain } = x;
  const { reload: listAgain } = movements;
  useEffect(
    () =>
      onCashMovement(() => {
        countAgain();
        listAgain();
      }),
    [countAgain, listAgain],
  );
  const seesReports = usePermissions().can("view_reports");
  const closures = useLoaded(
    `${question} ${seesReports}`,
    async () => (seesReports ? listCashClosures("SESSION") : []),
    { keepsLast: true },
  );

  const report = x.isLoading || x.error ? undefined : x.value;
  // Without an answer there is no figure: an expected cash of nothing would be counted against.
  const isKnown = !openedAt || report !== undefined;
  const shown = (value: string): string => (isKnown ? value : "—");
  const hint = (text: string): string => (x.error ? tr("indisponible") : text);

  return (
    <div className="flex flex-col gap-3">
      <div className={kpiGrid}>
        <SalesKpiCard
          label={tr("Fond de caisse")}
          value={formatMoney(session?.openingFloat ?? 0)}
          hint={tr("à l'ouverture")}
        />
        <SalesKpiCard
          label={tr("Ventes en espèces")}
          value={shown(formatMoney(report?.totalCash))}
          hint={hint(trPlural(report?.totalOrders ?? 0, "{{n}} ticket", "{{n}} tickets"))}
        />
        <SalesKpiCard
          label={tr("Mouvements")}
          value={shown(
            formatSignedAmount(round2(toNumber(report?.totalMovementsIn) - toNumber(report?.totalMovementsOut))),
          )}
          hint={hint(tr("apports − sorties"))}
        />
        <SalesKpiCard
          label={tr("Espèces attendues")}
          value={shown(formatMoney(report?.expectedCash))}
          hint={hint(tr("dans le tiroir"))}
          tone="success"
        />
      </div>
      <Movements answer={openedAt ? movements : { value: [], error: undefined, isLoading: false }} />
      {seesReports && <PreviousSessions answer={closures} />}
    </div>
  );
}
