import { tr } from "@/i18n";
import { cn, ds, Panel } from "@/ui/kit";
import { figuresTable, nameCell } from "@/ui/tables/tableStyles";
import { trendOf } from "../trend";
import type { NameComparisonRow, WeekdayAverageRow } from "./comparison";
import { wholeNumber } from "./dates";

type Money = (amount: number) => string;

const weekdayNames = () => [
  tr("Lundi"),
  tr("Mardi"),
  tr("Mercredi"),
  tr("Jeudi"),
  tr("Vendredi"),
  tr("Samedi"),
  tr("Dimanche"),
];

export function WeekdayAverageCard({ rows, money }: { rows: readonly WeekdayAverageRow[]; money: Money }) {
  const names = weekdayNames();
  const max = Math.max(0, ...rows.map(({ average }) => average));
  const best = max > 0 ? rows.find(({ average }) => average === max) : undefined;

  return (
    <Panel as="section">
      <h2 className={ds.text.sectionTitle}>{tr("CA moyen par jour de la semaine")}</h2>
      <p className="text-sm text-muted">
        {best
          ? tr(
              "{{day}} est le jour où vous vendez le plus (moyenne des journées ouvertes, ancien logiciel et VARNO).",
              { day: names[best.weekday] ?? "" },
            )
          : tr("Aucune journée ouverte.")}
      </p>
      <ul className="mt-3 flex flex-col gap-2 text-sm">
        {rows.map(({ weekday, days, average }) => (
          <li
            key={weekday}
            className={cn(
              "grid grid-cols-[5.5rem_1fr_6rem_3rem] items-center gap-3",
              weekday === best?.weekday && "font-bold",
            )}
          >
            <span>{names[weekday]}</span>
            <span aria-hidden className="h-2 rounded-full bg-surface-2">
              <span
                className={cn("block h-full rounded-full", weekday === best?.weekday ? "bg-action" : "bg-light/60")}
                style={{ width: `${max > 0 ? (average / max) * 100 : 0}%` }}
              />
            </span>
            <span className="text-end tabular-nums">{days > 0 ? money(average) : "—"}</span>
            <span className="text-end font-normal text-muted tabular-nums">{tr("{{count}} j", { count: days })}</span>
          </li>
        ))}
      </ul>
    </Panel>
  );
}

export interface MonthRow {
  period: string;
  source: string;
  days: number;
  revenue: number;
  orders: number;
}

export const MonthComparisonTable = ({ rows, money }: { rows: readonly MonthRow[]; money: Money }) => (
  <Panel as="section" padding="none" className="min-w-0">
    <div className="px-4 py-3">
      <h2 className={ds.text.sectionTitle}>{tr("Comparaison des mois")}</h2>
      <p className="text-sm text-muted">
        {tr("Les mois n’ont pas tous le même nombre de journées : comparez plutôt le CA moyen par journée.")}
      </p>
    </div>
    <div className="overflow-x-auto">
      <table className={cn(figuresTable, "min-w-[560px]")}>
        <thead>
          <tr>
            <th>{tr("Période")}</th>
            <th>{tr("Journées")}</th>
            <th>{tr("CA")}</th>
            <th>{tr("CA moyen / journée")}</th>
            <th>{tr("Commandes")}</th>
            <th>{tr("Panier moyen")}</th>
          </tr>
        </thead>
        <tbody>
          {rows.map(({ period, source, days, revenue, orders }) => (
            <tr key={`${source} ${period}`}>
              <td>
                <span className="block font-semibold capitalize">{period}</span>
                <span className="text-xs text-muted">{source}</span>
              </td>
              <td>{days}</td>
              <td>{money(revenue)}</td>
              <td className="font-bold">{days > 0 ? money(revenue / days) : "—"}</td>
              <td>{wholeNumber(orders)}</td>
              <td>{orders > 0 ? money(revenue / orders) : "—"}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  </Panel>
);

export function EvolutionBadge({ value }: { value: number | null }) {
  if (value === null) return <span className="text-muted">—</span>;

  return (
    <span className={cn("font-semibold", trendOf(value).color)}>
      {value > 0 ? "+" : ""}
      {value} %
    </span>
  );
}

interface NameComparisonTableProps {
  title: string;
  hint: string;
  rows: readonly NameComparisonRow[];
  source: string;
  money: Money;
}

export function NameComparisonTable({ title, hint, rows, source, money }: NameComparisonTableProps) {
  if (rows.length === 0) return null;
  const amount = (value: number | null) => (value === null ? "—" : money(value));

  return (
    <Panel as="section" padding="none" className="min-w-0">
      <div className="px-4 py-3">
        <h2 className={ds.text.sectionTitle}>{title}</h2>
        <p className="text-sm text-muted">{hint}</p>
      </div>
      <div className="overflow-x-auto">
        <table className={cn(figuresTable, "min-w-[480px]")}>
          <thead>
            <tr>
              <th>{tr("Nom")}</th>
              <th>{source}</th>
              <th>VARNO</th>
              <th>{tr("Évolution")}</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(({ name, legacyPerDay, varnoPerDay, evolution }) => (
              <tr key={name}>
                <td className={nameCell}>{name}</td>
                <td>{amount(legacyPerDay)}</td>
                <td>{amount(varnoPerDay)}</td>
                <td>
                  <EvolutionBadge value={evolution} />
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </Panel>
  );
}
