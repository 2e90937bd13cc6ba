import { useState } from "react";
import { notifStore } from "@/core/notify/notifStore";
import { formatMoney, tr } from "@/i18n";
import { type CreditNoteStatus, listCreditNotes } from "@/payments/credits/creditNotes";
import { ErrorRetry, SearchInput, SegmentButton } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";
import { PageSteps } from "@/ui/tables/PageSteps";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { kpiGrid, SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { creditNoteFigures, matchesNote } from "./creditNoteFigures";
import { CreditNoteTable } from "./CreditNoteTable";

const PAGE_SIZE = 30;
/** The indicators look at the first notes of each status; nobody has more of them. */
const SUMMARY_SIZE = 100;

const statuses = (): Array<[CreditNoteStatus, string]> => [
  ["ACTIVE", tr("Actifs")],
  ["USED", tr("Utilisés")],
  ["EXPIRED", tr("Expirés")],
];

async function loadSummary() {
  const [active, used, expired] = await Promise.all([
    listCreditNotes(1, SUMMARY_SIZE, "ACTIVE"),
    listCreditNotes(1, SUMMARY_SIZE, "USED"),
    listCreditNotes(1, 1, "EXPIRED"),
  ]);

  return {
    counts: { ACTIVE: active.total, USED: used.total, EXPIRED: expired.total },
    ...creditNoteFigures(active.data, used.data, new Date()),
  };
}

/** For a figure that could not be had: nothing is not zero. */
const UNKNOWN = "—";

/** The credit notes that customers hold, have spent, or have let expire. */
export function CreditNotesTab() {
  const [asked, setAsked] = useState({ status: "ACTIVE" as CreditNoteStatus, page: 1, turn: 0 });
  const [search, setSearch] = useState("");
  const summary = useLoaded("summary", loadSummary).value;
  const {
    value: shown,
    error,
    isLoading,
  } = useLoaded(
    JSON.stringify(asked),
    async () => {
      try {
        return await listCreditNotes(asked.page, PAGE_SIZE, asked.status);
      } catch (error) {
        notifStore.getState().addNotif(tr("Erreur de chargement des avoirs"), "error");
        throw error;
      }
    },
    { keepsLast: true },
  );
  const ask = (status: CreditNoteStatus, page: number) => setAsked({ status, page, turn: asked.turn + 1 });
  const totalPages = shown?.totalPages ?? 1;
  // Who turns several pages at once counts from the one that is on its way.
  const page = isLoading ? asked.page : (shown?.page ?? 1);

  const table = () => {
    if (isLoading) return <PlaceholderRows count={4} />;
    if (error && !shown)
      return (
        <ErrorRetry
          message={loadFailureText(error, tr("Erreur de chargement des avoirs"))}
          onRetry={() => ask(asked.status, asked.page)}
        />
      );
    return <CreditNoteTable notes={(shown?.data ?? []).filter((note) => matchesNote(note, search))} />;
  };

  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <SearchInput
          value={search}
          onChange={setSearch}
          onClear={() => setSearch("")}
          aria-label={tr("Rechercher un avoir")}
          placeholder={tr("Code avoir, client, n° de commande, motif...")}
          containerClassName="min-w-0 flex-1 basis-72"
        />
        <div
          role="group"
          aria-label={tr("Statut")}
          className="flex gap-1 rounded-md border border-border bg-surface p-1"
        >
          {statuses().map(([status, label]) => (
            <SegmentButton
              key={status}
              active={status === asked.status}
              onClick={() => ask(status, 1)}
              className="h-9 px-3 text-sm"
            >
              {label} <span className="tabular-nums">{summary?.counts[status]}</span>
            </SegmentButton>
          ))}
        </div>
      </div>
      <div className={kpiGrid}>
        <SalesKpiCard
          label={tr("Avoirs actifs")}
          value={summary?.counts.ACTIVE ?? UNKNOWN}
          hint={tr("clients à faire revenir")}
        />
        <SalesKpiCard
          label={tr("Solde disponible")}
          value={summary ? formatMoney(summary.balance) : UNKNOWN}
          hint={tr("dette envers les clients")}
          tone="error"
        />
        <SalesKpiCard
          label={tr("Utilisés ce mois")}
          value={summary?.usedThisMonth ?? UNKNOWN}
          hint={tr("{{p0}} consommés", { p0: summary ? formatMoney(summary.consumedThisMonth) : UNKNOWN })}
        />
        <SalesKpiCard
          label={tr("Expirent < 30 j")}
          value={summary?.expiringSoon ?? UNKNOWN}
          hint={summary?.expiringSoon === 0 ? tr("aucun à relancer") : tr("à relancer")}
        />
      </div>
      {table()}
      {totalPages > 1 && (
        <nav aria-label={tr("Page")} className="flex items-center justify-center gap-3 text-sm text-muted">
          <PageSteps page={page} totalPages={totalPages} onOpen={(wanted) => ask(asked.status, wanted)}>
            <span className="tabular-nums">
              {tr("Page")} {page} / {totalPages}
            </span>
          </PageSteps>
        </nav>
      )}
      <p className="text-sm text-muted">
        {tr(
          "Un avoir s'émet depuis « Ventes › Historique » (détail d'une commande) et s'utilise à l'encaissement (moyen de paiement « Avoir »).",
        )}
      </p>
    </div>
  );
}
