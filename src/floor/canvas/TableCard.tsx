import { Clock, MonitorSmartphone, TriangleAlert, Users } from "lucide-react";
import { memo, type ReactNode } from "react";
import { formatAmount, orUnknown, tr } from "@/i18n";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableSession } from "@/tables/store/tableData";
import { tableDue } from "@/tables/tableDue";
import { useNow } from "@/ui/date/useNow";
import { cn } from "@/ui/kit";
import { formatElapsed, formatElapsedFigures, isTableOverdue, reservationChipLabel } from "../planTexts";

/** What the plan shows of a table that a waiter serves with the app, or another till. */
export interface PlanBill {
  status: "OPEN" | "BILL_REQUESTED";
  covers: number;
  /** Undefined as long as it is not known. */
  remainingAmount: number | undefined;
  /** Open on another till. */
  isOnTill?: boolean;
  /** All that is known of it is an order that is not paid. */
  isOrderAlone?: boolean;
}

export interface PlanReservation {
  time: string;
  partySize: number;
  /** `SEATED`: its guests are there, and their table is not opened yet, or on another till. */
  status?: string;
}

export interface TableFaceProps {
  table: FloorTable;
  session?: TableSession;
  reservation?: PlanReservation;
  bill?: PlanBill | null;
  /** With a wide ring around it. */
  isFocused?: boolean;
}

export interface TableCardProps extends TableFaceProps {
  onPick: (table: FloorTable) => void;
}

const COMPACT_SIDE = 80;
/** From here on "Maintenant" fits beside the number of guests; "2h30" does on any table. */
const WORD_WIDTH = 170;
const REFRESH_MS = 60_000;

/** The tint lies on a solid ground: a photo of the room may be behind the table. */
const TONES = {
  free: "border-border",
  reserved: "border-success bg-linear-to-t from-success-solid/15 to-success-solid/15",
  open: "border-info bg-linear-to-t from-info/15 to-info/15",
  overdue: "border-error bg-linear-to-t from-error/15 to-error/15",
  bill: "border-warning-solid bg-linear-to-t from-warning-solid/25 to-warning-solid/25",
} as const;

interface CardView {
  tone: keyof typeof TONES;
  title?: string;
  /** A dot at the corner, for what comes from elsewhere. */
  hasDot?: boolean;
  /** Read out after the table's name. */
  status: string;
  pulses?: boolean;
  details: ReactNode;
}

const Covers = ({ count }: { count: number }) => (
  <span className="flex items-center gap-0.5">
    <Users aria-hidden size={16} />
    {count}
  </span>
);

function describeBill(
  { status, covers, remainingAmount, isOnTill, isOrderAlone }: PlanBill,
  isCompact: boolean,
): CardView {
  if (isOrderAlone)
    return {
      tone: "open",
      status: tr("Commande à régler"),
      title: tr("Commande à régler"),
      hasDot: true,
      details: !isCompact && <b>{orUnknown(remainingAmount, formatAmount)}</b>,
    };

  const isRequested = status === "BILL_REQUESTED";
  const title = isOnTill
    ? tr("Ouverte sur l’autre caisse")
    : tr(isRequested ? "Addition demandée par le serveur" : "Table servie par l'app serveur");

  return {
    tone: isRequested ? "bill" : "open",
    status: title,
    title,
    hasDot: true,
    details: !isCompact && (
      <>
        {/* "Autre caisse" is too long for a usual table: it would push the table's name out of sight. */}
        <span className="flex items-center gap-1.5">
          <Covers count={covers} />
          {isOnTill && <MonitorSmartphone aria-hidden size={18} />}
        </span>
        <b>{orUnknown(remainingAmount, formatAmount)}</b>
        {(isRequested || !isOnTill) && <span>{tr(isRequested ? "Addition" : "Serveur")}</span>}
      </>
    ),
  };
}

function describe({ table, session, reservation, bill }: TableFaceProps, isCompact: boolean, now: Date): CardView {
  if (session) {
    const unpaid = session.items.reduce((sum, line) => sum + line.quantity - line.paidQuantity, 0);
    const elapsed = (table.width < WORD_WIDTH ? formatElapsedFigures : formatElapsed)(session.openedAt, now);
    const isRequested = session.billRequestedAt !== undefined;
    const isOverdue = !isRequested && isTableOverdue(session.openedAt, now);
    const Icon = isOverdue ? TriangleAlert : Clock;

    const state = (): Pick<CardView, "tone" | "status"> => {
      if (isRequested) return { tone: "bill", status: tr("Addition demandée") };
      return isOverdue ? { tone: "overdue", status: tr("Occupée longtemps") } : { tone: "open", status: tr("Occupée") };
    };

    const isDueShown = isRequested || (!isCompact && unpaid > 0);

    return {
      ...state(),
      pulses: isRequested || isOverdue,
      details: (
        <>
          {/* Side by side, so that everything fits into a round table. */}
          <span className="flex items-center gap-1.5">
            <Covers count={session.couverts} />
            {(isRequested || !isCompact) && (
              <span className="flex items-center gap-0.5">
                <Icon aria-hidden size={16} />
                {elapsed}
              </span>
            )}
          </span>
          {/* With a `booking` the guests have paid, and only the server has not heard of it yet. */}
          {!session.booking && isDueShown && <b>{formatAmount(tableDue(session))}</b>}
        </>
      ),
    };
  }

  if (bill) return describeBill(bill, isCompact);
  if (reservation?.status === "SEATED")
    return { tone: "open", status: tr("Occupée"), details: <Covers count={reservation.partySize} /> };
  if (reservation)
    return {
      tone: "reserved",
      status: tr("Réservée"),
      details: <span>{reservationChipLabel(reservation.time, reservation.partySize)}</span>,
    };

  return {
    tone: "free",
    status: tr("Libre"),
    details: (
      <span className="flex items-center gap-1 text-muted">
        <Users aria-hidden size={18} />
        {table.seats}
      </span>
    ),
  };
}

/**
 * "Terrasse 3" and "Terrasse 4" differ in their last word: that is large and whole. The rest stands before it, or above
 * it where both are too wide. On a phone the plan is small: then the names stay, as large as the table lets them
 * be, and what happens there is in the list.
 */
function TableName({ table: { name, width }, isCompact }: { table: FloorTable; isCompact: boolean }) {
  const start = Math.max(0, name.search(/[^\s-]+[\s-]*$/));
  const last = name.slice(start);
  const widest = Math.round((width - 14) / (0.7 * Math.max(1, last.length)));
  const size = `min(${widest}px, max(${isCompact ? 20 : 30}px, calc(13px / var(--plan-zoom, 1))))`;

  return (
    <span
      dir="auto"
      style={{ fontSize: size }}
      className="flex max-w-full flex-wrap items-baseline justify-center px-1 font-display leading-none font-bold"
    >
      {start > 0 && (
        <span className="max-w-full truncate pe-1 text-[0.55em] leading-[1.3]">{name.slice(0, start)}</span>
      )}
      <span className="whitespace-nowrap">{last}</span>
    </span>
  );
}

interface Face extends Omit<CardView, "tone" | "details"> {
  className: string;
  content: ReactNode;
}

/** How a table looks on every plan, with what is happening at it. */
export function useTableFace(props: TableFaceProps): Face {
  const { table, session, isFocused = false } = props;
  const now = useNow("server", REFRESH_MS, session !== undefined);
  const isCompact = Math.min(table.width, table.height) < COMPACT_SIDE;
  const { tone, details, ...view } = describe(props, isCompact, now);

  return {
    ...view,
    className: cn(
      "relative flex size-full flex-col items-center justify-center overflow-hidden border-2 bg-surface leading-tight text-main tabular-nums shadow-raised",
      isCompact ? "text-base" : "text-[19px]",
      table.shape === "round" ? "rounded-full" : "rounded-lg",
      TONES[tone],
      isFocused && "ring-8 ring-action",
    ),
    content: (
      <>
        {(view.pulses || view.hasDot) && (
          <span
            aria-hidden
            className={cn(
              "absolute end-[15%] top-[15%] size-3 rounded-full bg-current",
              view.pulses && "motion-safe:animate-pulse",
            )}
          />
        )}
        <TableName table={table} isCompact={isCompact} />
        <span className="flex max-w-full flex-col items-center text-center leading-[1.15] in-data-far:hidden">
          {details}
        </span>
      </>
    ),
  };
}

/** A table to touch. Drawn again only when it changed: a full room has a hundred and fifty. */
export const TableCard = memo(function TableCard({ onPick, ...props }: TableCardProps) {
  const { table, isFocused = false } = props;
  const { className, content, status, title } = useTableFace(props);

  return (
    <button
      type="button"
      id={`table-${table.id}`}
      aria-label={`${table.name}, ${status}`}
      aria-pressed={isFocused}
      title={title}
      onClick={() => onPick(table)}
      className={className}
    >
      {content}
    </button>
  );
});
