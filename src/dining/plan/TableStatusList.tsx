import { Component, createRef, type ReactNode } from "react";
import { formatElapsed } from "@/floor/planTexts";
import { formatAmount, orUnknown, tr } from "@/i18n";
import { keepAim } from "@/ui/keyboard";
import { cn, ds, EmptyState } from "@/ui/kit";
import { useMediaQuery } from "@/ui/page/useMediaQuery";
import { statusPillText, type StatusTone, statusTone, type TableStatusRow } from "./tableStatusRows";

export interface TableStatusListProps {
  rows: readonly TableStatusRow[];
  now: Date;
  /** Stands in a narrow column beside the plan. */
  isCompact?: boolean;
  onPick: (tableId: string) => void;
}

const TONES: Readonly<Record<StatusTone, string>> = {
  neutral: ds.badge.neutral,
  info: "bg-info/10 text-info",
  warning: ds.badge.warning,
  error: ds.badge.error,
};

const NONE = "—";
const openedText = ({ openedAt }: TableStatusRow, now: Date) =>
  openedAt && `${tr("ouverte")} ${formatElapsed(openedAt, now)}`;

const Pill = ({ row, now }: { row: TableStatusRow; now: Date }) => (
  <span className={cn(ds.badge.base, TONES[statusTone(row)], "max-w-full tabular-nums")}>
    {statusPillText(row, now)}
  </span>
);
const seatsText = ({ couverts, seats }: TableStatusRow) => `${couverts ?? NONE}/${seats}`;
const dueText = ({ remaining }: TableStatusRow) => (remaining === 0 ? NONE : orUnknown(remaining, formatAmount));

const row =
  "focus-halo w-full rounded-md border border-border bg-surface text-start transition-colors can-hover:bg-surface-2 active:bg-surface-2";
const columns =
  "grid grid-cols-[minmax(4rem,1fr)_minmax(11rem,1.6fr)_4.5rem_4rem_minmax(7rem,2fr)_6rem] items-center gap-3 px-4";
const NO_ROOM_FOR_COLUMNS = "(max-width: 47.99rem)";

const sinceText = (table: TableStatusRow, now: Date) => openedText(table, now) ?? table.reservationLabel;

interface RowProps {
  row: TableStatusRow;
  now: Date;
  onPick: (id: string) => void;
}

function FullRow({ row: table, now, onPick }: RowProps) {
  return (
    <button
      type="button"
      onClick={() => onPick(table.id)}
      className={cn(row, columns, "min-h-14 py-2 text-sm tabular-nums")}
    >
      <span className="font-display text-lg font-bold">{table.name}</span>
      <span className="min-w-0">
        <Pill row={table} now={now} />
      </span>
      <span>{seatsText(table)}</span>
      <span>{table.itemCount > 0 ? table.itemCount : NONE}</span>
      <span className="min-w-0 truncate text-muted">{sinceText(table, now) ?? NONE}</span>
      <strong className="text-end">{dueText(table)}</strong>
    </button>
  );
}

function openingText(table: TableStatusRow, now: Date, isAlone: boolean): string | undefined {
  if (isAlone) return sinceText(table, now);
  // Beside the plan there is less room: for all other tables, the pill says already how long ago they were opened.
  return table.status === "bill_requested" || table.overdue ? openedText(table, now) : undefined;
}

function CompactRow({ row: table, now, isAlone, onPick }: RowProps & { isAlone: boolean }) {
  const opened = openingText(table, now, isAlone);

  return (
    <button
      type="button"
      onClick={() => onPick(table.id)}
      className={cn(row, "flex min-h-14 items-center gap-2 px-3 py-2 text-sm tabular-nums")}
    >
      <span className="min-w-0 flex-1">
        <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <span className="font-display text-base font-bold">{table.name}</span>
          <Pill row={table} now={now} />
        </span>
        <span className="block text-xs text-muted">{[seatsText(table), ...(opened ? [opened] : [])].join(" · ")}</span>
      </span>
      <strong className="shrink-0">{dueText(table)}</strong>
    </button>
  );
}

/**
 * A colleague's order moves the rows: whoever is about to touch one would serve the table that comes in its place. Only
 * a class hears of it while they are still where they were.
 */
class AimedRows extends Component<{ rows: readonly TableStatusRow[]; children: ReactNode }> {
  private readonly list = createRef<HTMLDivElement>();

  override getSnapshotBeforeUpdate({ rows }: AimedRows["props"]): null {
    if (rows !== this.props.rows) keepAim(this.list.current);
    return null;
  }

  // React wants both.
  override componentDidUpdate(): void {}

  override render() {
    return (
      <div ref={this.list} className="contents">
        {this.props.children}
      </div>
    );
  }
}

/** The tables as a list, those that want somebody first. Another room has a list of its own: its `key` says so. */
export function TableStatusList({ rows, now, isCompact = false, onPick }: TableStatusListProps) {
  const isNarrow = useMediaQuery(NO_ROOM_FOR_COLUMNS);
  if (rows.length === 0) return <EmptyState title={tr("Aucune table dans cette salle.")} />;
  if (isCompact || isNarrow)
    return (
      <AimedRows rows={rows}>
        {rows.map((table) => (
          <CompactRow key={table.id} row={table} now={now} isAlone={!isCompact} onPick={onPick} />
        ))}
      </AimedRows>
    );

  return (
    <AimedRows rows={rows}>
      <div aria-hidden className={cn(ds.text.eyebrow, columns)}>
        {[tr("Table"), tr("Statut"), tr("Couverts"), tr("Articles"), tr("Depuis")].map((label) => (
          <span key={label}>{label}</span>
        ))}
        <span className="text-end">{tr("Reste dû")}</span>
      </div>
      {rows.map((table) => (
        <FullRow key={table.id} row={table} now={now} onPick={onPick} />
      ))}
    </AimedRows>
  );
}
