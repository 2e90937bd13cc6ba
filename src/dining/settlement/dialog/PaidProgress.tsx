import { tr } from "@/i18n";

/** How much of the table is paid. */
export function PaidProgress({ paid, total, whenNothing = 0 }: { paid: number; total: number; whenNothing?: number }) {
  const percent = total > 0 ? Math.min(100, Math.round((paid / total) * 100)) : whenNothing;

  return (
    <div
      role="progressbar"
      aria-label={tr("Part déjà payée")}
      aria-valuenow={percent}
      aria-valuemin={0}
      aria-valuemax={100}
      className="h-1.5 overflow-hidden rounded-full bg-surface-2"
    >
      <div className="h-full rounded-full bg-success" style={{ width: `${percent}%` }} />
    </div>
  );
}
