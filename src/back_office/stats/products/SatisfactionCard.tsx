import { tr } from "@/i18n";
import { cn, ds, Panel } from "@/ui/kit";
import { table } from "@/ui/tables/tableStyles";
import { CHART_COLORS } from "../charts/colors";
import { fetchSatisfactionStats } from "../data/statsService";
import { useAsyncData } from "../data/useAsyncData";

const DISHES_SHOWN = 7;
const RADIUS = 52;
const LENGTH = 2 * Math.PI * RADIUS;

export function satisfactionTone(percent: number): "success" | "warning" | "error" {
  if (percent >= 80) return "success";
  return percent >= 60 ? "warning" : "error";
}

const TEXTS = { success: "text-success", warning: "text-warning", error: "text-error" } as const;
const BARS = { success: "bg-success", warning: "bg-warning-solid", error: "bg-error" } as const;

interface TagListProps {
  title: string;
  tags: ReadonlyArray<{ tag: string; count: number }>;
  tint: string;
}

const TagList = ({ title, tags, tint }: TagListProps) => (
  <div className="mt-3">
    <h3 className={ds.text.eyebrow}>{title}</h3>
    {tags.length === 0 && <p className="mt-1 text-sm text-muted">{tr("Aucun pour l'instant")}</p>}
    <ul className="mt-1.5 flex flex-wrap gap-1.5">
      {tags.map(({ tag, count }) => (
        <li key={tag} className={cn(ds.badge.base, tint)}>
          {tag} <strong>{count}</strong>
        </li>
      ))}
    </ul>
  </div>
);

/** What customers said at the kiosks after their order. */
export function SatisfactionCard({ from, to }: { from: string; to: string }) {
  const { data, loading } = useAsyncData(() => fetchSatisfactionStats(from, to), [from, to]);
  if (loading && !data) return <Panel aria-busy className="h-40 animate-pulse" />;
  if (!data) return null;

  const title = <h2 className={ds.text.sectionTitle}>{tr("Satisfaction par plat")}</h2>;

  if (data.total === 0) {
    return (
      <Panel as="section">
        {title}
        <p className="mt-1 text-sm text-muted">
          {tr("Aucun avis sur la période. Les clients donnent leur avis à la borne, après leur commande.")}
        </p>
      </Panel>
    );
  }

  const percent = data.percent ?? 0;

  return (
    <Panel as="section" className="grid gap-6 lg:grid-cols-[170px_1fr_1.2fr]">
      <div className="flex flex-col items-center text-center">
        <div className="relative size-[120px]">
          <svg aria-hidden viewBox="0 0 120 120" className="size-full -rotate-90">
            <circle cx="60" cy="60" r={RADIUS} fill="none" strokeWidth="12" stroke={CHART_COLORS.border} />
            <circle
              cx="60"
              cy="60"
              r={RADIUS}
              fill="none"
              strokeWidth="12"
              stroke={CHART_COLORS.action}
              strokeDasharray={`${(percent / 100) * LENGTH} ${LENGTH}`}
            />
          </svg>
          <p className="absolute inset-0 flex flex-col items-center justify-center">
            <strong className="font-display text-2xl font-bold">{percent} %</strong>
            <span className="text-xs text-muted">{tr("satisfaction")}</span>
          </p>
        </div>
        <p className="mt-2 text-sm">
          <strong>{data.up}</strong> 👍 · <strong>{data.down}</strong> 👎
        </p>
        <p className="text-xs text-muted">{tr("Avis demandés à la borne après la commande")}</p>
      </div>
      <div>
        {title}
        <TagList title={tr("Compliments reçus")} tags={data.compliments} tint={ds.badge.action} />
        <TagList title={tr("Points à améliorer")} tags={data.improvements} tint={ds.badge.error} />
      </div>
      <table className={cn(table, "self-start")}>
        <thead>
          <tr>
            <th>{tr("Plat")}</th>
            <th>{tr("Note")}</th>
            <th>👍</th>
            <th>👎</th>
          </tr>
        </thead>
        <tbody>
          {data.dishes.slice(0, DISHES_SHOWN).map((dish) => {
            const tone = satisfactionTone(dish.percent ?? 0);

            return (
              <tr key={dish.name}>
                <td className="max-w-40 truncate font-medium">{dish.name}</td>
                <td className={cn("font-semibold whitespace-nowrap tabular-nums", TEXTS[tone])}>
                  {dish.percent ?? 0} %
                  <span aria-hidden className="mt-0.5 block h-1.5 w-16 rounded-full bg-surface-2">
                    <span
                      className={cn("block h-full rounded-full", BARS[tone])}
                      style={{ width: `${dish.percent ?? 0}%` }}
                    />
                  </span>
                </td>
                <td>{dish.up}</td>
                <td>{dish.down}</td>
              </tr>
            );
          })}
        </tbody>
      </table>
    </Panel>
  );
}
