import { useState } from "react";
import type { CashControlEntry, CashControlKind } from "@/core/cash/cashRecords";
import { fetchCashControls } from "@/core/cash/cashService";
import { formatDayAndTime, formatMoney, tr } from "@/i18n";
import { cn, ds, EmptyState, FilterLine } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";
import { kpiGrid, SalesKpiCard } from "@/ui/tables/SalesKpiCard";
import { chip, chosenChip, otherChip } from "@/ui/tables/tableStyles";

const KIND_COLOURS: Readonly<Record<CashControlKind, string>> = {
  Remboursement: "bg-error/10 text-error",
  Remise: "bg-info-solid/10 text-info",
  Offert: "bg-surface-2 text-primary",
  Annulation: "bg-error/10 text-error",
  "À vérifier": "bg-warning-solid/15 text-warning",
};

const kinds = (): Array<[CashControlKind, string]> => [
  ["Remboursement", tr("Remboursements")],
  ["Remise", tr("Remises")],
  ["Offert", tr("Offerts")],
];

const periods = (): Array<[number, string]> => [
  [1, tr("Aujourd'hui")],
  [7, tr("7 jours")],
  [30, tr("30 jours")],
];

interface ChipsProps<T> {
  label: string;
  choices: ReadonlyArray<readonly [T, string]>;
  chosen: T;
  onChoose: (choice: T) => void;
}

const Chips = <T extends string | number>({ label, choices, chosen, onChoose }: ChipsProps<T>) => (
  <div role="group" aria-label={label} className="flex gap-1.5">
    {choices.map(([choice, text]) => (
      <button
        key={choice}
        type="button"
        aria-pressed={choice === chosen}
        onClick={() => onChoose(choice)}
        className={cn(chip, choice === chosen ? chosenChip : otherChip)}
      >
        {text}
      </button>
    ))}
  </div>
);

const byWhom = ({ operator, rungUpBy }: CashControlEntry) =>
  operator &&
  (rungUpBy
    ? tr("accordé par {{p0}}, encaissé par {{p1}}", { p0: operator, p1: rungUpBy })
    : tr("par {{p0}}", { p0: operator }));

function EntryRow({ entry }: { entry: CashControlEntry }) {
  const text = [
    entry.orderNumber ? `#${entry.orderNumber}` : "—",
    [entry.reason && tr(entry.reason), entry.detail && tr(entry.detail)].filter(Boolean).join(" : "),
    byWhom(entry),
  ]
    .filter(Boolean)
    .join(" · ");

  return (
    <li className="flex flex-wrap items-center gap-x-3 gap-y-1 px-4 py-3 text-sm">
      <span className="tabular-nums text-muted">{formatDayAndTime(entry.createdAt)}</span>
      <span className={cn(ds.badge.base, KIND_COLOURS[entry.kind])}>{tr(entry.kind)}</span>
      <span className="min-w-0 flex-1 basis-40 break-words">{text}</span>
      <span className="ms-auto font-semibold tabular-nums">{formatMoney(entry.amount && -entry.amount)}</span>
    </li>
  );
}

/** What was given away: refunds, discounts and offered items. */
export function CashControlsTab() {
  const [days, setDays] = useState(1);
  const [kind, setKind] = useState<CashControlKind | "Tout">("Tout");
  const { value, error } = useLoaded(String(days), () => fetchCashControls(days), { keepsLast: true });
  const controls = error ? undefined : value;
  const entries = (controls?.entries ?? []).filter((entry) => kind === "Tout" || entry.kind === kind);
  // Most days have none of these: a choice without entries would only take room.
  const rare = (
    [
      ["Annulation", tr("Annulations")],
      ["À vérifier", tr("À vérifier")],
    ] as const
  ).filter(([each]) => controls?.totals[each]);

  const list = () => {
    if (error) {
      return (
        <p role="alert" className="py-12 text-center font-medium text-error">
          {loadFailureText(error, tr("Impossible de charger le journal."))}
        </p>
      );
    }

    if (entries.length === 0) return <EmptyState title={tr("Aucun mouvement sur cette période.")} />;

    return (
      <ul className="divide-y divide-border rounded-lg border border-border bg-surface">
        {entries.map((entry) => (
          <EntryRow key={entry.id} entry={entry} />
        ))}
      </ul>
    );
  };

  return (
    <div className="flex flex-col gap-3">
      <div className={kpiGrid}>
        {kinds().map(([each, label]) => {
          const { count, amount } = controls?.totals[each] ?? { count: 0, amount: 0 };

          // Zero has no sign to turn round.
          return (
            <SalesKpiCard
              key={each}
              label={label}
              value={String(count)}
              hint={formatMoney(amount && -amount)}
              tone={each === "Remboursement" ? "error" : "default"}
            />
          );
        })}
      </div>
      <FilterLine className="gap-3">
        <Chips label={tr("Période")} choices={periods()} chosen={days} onChoose={setDays} />
        <span aria-hidden className="h-6 w-px bg-border" />
        <Chips
          label={tr("Type")}
          choices={[["Tout", tr("Tout")] as const, ...kinds(), ...rare]}
          chosen={kind}
          onChoose={setKind}
        />
      </FilterLine>
      {list()}
    </div>
  );
}
