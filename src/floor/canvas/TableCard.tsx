import { Clock, TriangleAlert, Users } from "lucide-react";
import type { ReactNode } from "react";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableSession } from "@/tables/store/tableData";
import { round2 } from "@/core/lib/money";
import { formatAmount, tr } from "@/i18n";
import { useNow } from "@/ui/date/useNow";
import { cn } from "@/ui/kit";
import { formatElapsed, isTableOverdue, reservationChipLabel } from "../planTexts";

export interface TableCardProps {
  table: FloorTable;
  session?: TableSession;
  reservation?: { time: string; partySize: number };
  /** With a wide ring around it. */
  isFocused?: boolean;
  onClick?: () => void;
}

const COMPACT_SIDE = 80;
const REFRESH_MS = 60_000;

const TONES = {
  free: "border-border bg-surface text-main",
  reserved: "border-action-text bg-action/15 text-main",
  open: "border-info bg-info/15 text-main",
  overdue: "border-error bg-error/15 text-main",
  bill: "border-warning-solid bg-warning-solid/25 text-main",
} as const;

interface CardView {
  tone: keyof typeof TONES;
  /** Read out after the table's name. */
  status: string;
  pulses?: boolean;
  details: ReactNode;
}

function describe({ table, session, reservation }: TableCardProps, isCompact: boolean, now: Date): CardView {
  if (session) {
    const unpaid = session.items.reduce((sum, line) => sum + line.quantity - line.paidQuantity, 0);
    const due = round2(session.items.reduce((sum, line) => sum + line.price * (line.quantity - line.paidQuantity), 0));
    const covers = (
      <span className="flex items-center gap-1">
        <Users aria-hidden size={16} />
        {session.couverts}
      </span>
    );
    const elapsed = formatElapsed(session.openedAt, now);
    if (session.status === "bill_requested") {
      return {
        tone: "bill",
        status: tr("Addition demandée"),
        pulses: true,
        details: (
          <>
            {covers}
            <b>{formatAmount(due)}</b>
            <span>{elapsed}</span>
          </>
        ),
      };
    }
    const isOverdue = isTableOverdue(session.openedAt, now);
    const Icon = isOverdue ? TriangleAlert : Clock;
    return {
      tone: isOverdue ? "overdue" : "open",
      status: tr(isOverdue ? "Occupée longtemps" : "Occupée"),
      pulses: isOverdue,
      details: (
        <>
          {covers}
          {!isCompact && unpaid > 0 && <b>{formatAmount(due)}</b>}
          {!isCompact && (
            <span className="flex items-center gap-1">
              <Icon aria-hidden size={16} />
              {elapsed}
            </span>
          )}
        </>
      ),
    };
  }
  if (reservation) return { tone: "reserved", status: tr("Réservée"), details: <span>{reservationChipLabel(reservation.time, reservation.partySize)}</span> };
  return {
    tone: "free",
    status: tr("Libre"),
    details: (
      <span className="flex items-center gap-1 text-muted">
        <Users aria-hidden size={16} />
        {table.seats}
      </span>
    ),
  };
}

/** A table on the plan, with what is happening at it. */
export function TableCard(props: TableCardProps) {
  const { table, session, isFocused = false, onClick } = props;
  const now = useNow(REFRESH_MS, session !== undefined);
  const isCompact = Math.min(table.width, table.height) < COMPACT_SIDE;
  const { tone, status, pulses, details } = describe(props, isCompact, now);
  return (
    <button
      type="button"
      id={`table-${table.id}`}
      aria-label={`${table.name}, ${status}`}
      aria-pressed={isFocused}
      onClick={onClick}
      className={cn(
        "relative flex size-full flex-col items-center justify-center overflow-hidden border-2 leading-tight tabular-nums shadow-raised",
        isCompact ? "gap-0 text-sm" : "gap-0.5 text-base",
        table.shape === "round" ? "rounded-full" : "rounded-lg",
        TONES[tone],
        isFocused && "ring-8 ring-action",
      )}
    >
      {pulses && <span aria-hidden className="absolute end-[15%] top-[15%] size-3 rounded-full bg-current motion-safe:animate-pulse" />}
      <span className={cn("max-w-full truncate px-1 font-display font-bold", isCompact ? "text-lg" : "text-2xl")}>{table.name}</span>
      {details}
    </button>
  );
}
