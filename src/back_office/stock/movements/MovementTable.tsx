import { User } from "lucide-react";
import type { ReactNode } from "react";
import { formatMovementDelta, formatMovementQuantity } from "@/back_office/shared/stock/movementText";
import type { MovementType } from "@/core/menu/stockRules";
import { formatDayAndTime, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { useMediaQuery } from "@/ui/page/useMediaQuery";
import { SalesTable } from "@/ui/tables/SalesTable";
import type { StockSubTab } from "../stockPlace";
import type { MovementRow } from "./movementRows";

const TONES: Readonly<Record<MovementType, string>> = {
  IN: "text-success",
  OUT: "text-error",
  WASTE: "text-error",
  ADJUSTMENT: "text-varno-blue-700",
};

/** The server may know types that this till does not: they show their code. */
const movementBadge = (type: string): readonly [label: string, tone: string] => {
  const badges: Partial<Record<string, readonly [label: string, tone: string]>> = {
    IN: [tr("Réassort"), ds.badge.success],
    OUT: [tr("Vente"), "bg-info-solid/10 text-varno-blue-700"],
    WASTE: [tr("Perte"), ds.badge.error],
    ADJUSTMENT: [tr("Ajustement"), ds.badge.neutral],
  };

  return badges[type] ?? [type, ds.badge.neutral];
};

const strong = "font-semibold tabular-nums whitespace-nowrap";

const Author = ({ name }: { name: string | null }) => (
  <span className="flex items-center gap-1.5 whitespace-nowrap">
    <User aria-hidden size={14} className="text-muted" />
    {name || "—"}
  </span>
);

/** On a phone there is no room for who did it. */
type Column = readonly [head: string, cell: (row: MovementRow) => ReactNode, isOnlyWide?: boolean];

function columnsOf(subTab: StockSubTab): readonly Column[] {
  const date: Column = [
    tr("Date"),
    ({ createdAt }) => <span className="whitespace-nowrap tabular-nums">{formatDayAndTime(createdAt)}</span>,
  ];
  const name: Column = [
    subTab === "all" ? tr("Nom") : tr("Item"),
    (row) => <span className="font-semibold">{row.name}</span>,
  ];
  const delta: Column = [
    tr("Mouvement"),
    ({ type, quantity }) => <span className={cn(strong, TONES[type])}>{formatMovementDelta(type, quantity)}</span>,
  ];
  const reason: Column = [tr("Raison"), (row) => row.reason || "—"];
  const author: Column = [tr("Auteur"), ({ createdBy }) => <Author name={createdBy} />, true];
  if (subTab === "items") return [name, delta, reason, author, date];

  if (subTab === "all") {
    const kind: Column = [
      tr("Type"),
      ({ entityType }) => (
        <span className={cn(ds.badge.base, ds.badge.neutral)}>
          {entityType === "product" ? tr("Article") : tr("Item")}
        </span>
      ),
    ];

    return [name, kind, delta, reason, author, date];
  }

  return [
    date,
    [
      tr("Produit"),
      (row) => (
        <>
          <span className="block font-semibold">{row.name}</span>
          {row.reason && <span className="block text-xs text-muted">{row.reason}</span>}
        </>
      ),
    ],
    [
      tr("Type"),
      ({ type }) => {
        const [label, tone] = movementBadge(type);
        return <span className={cn(ds.badge.base, tone)}>{label}</span>;
      },
    ],
    [
      tr("Quantité"),
      ({ type, quantity }) => <span className={cn(strong, TONES[type])}>{formatMovementQuantity(type, quantity)}</span>,
    ],
    [tr("Par"), ({ createdBy }) => <Author name={createdBy} />, true],
  ];
}

/** Movements, with the columns that the chosen kind needs. */
export function MovementTable({ subTab, rows }: { subTab: StockSubTab; rows: readonly MovementRow[] }) {
  const isPhone = useMediaQuery("(max-width: 767px)");
  const columns = columnsOf(subTab).filter((column) => !isPhone || !column[2]);

  return (
    <SalesTable heads={columns.map(([head]) => head)}>
      {rows.map((row) => (
        <tr key={`${row.entityType}:${row.id}`}>
          {columns.map(([head, cell]) => (
            <td key={head}>{cell(row)}</td>
          ))}
        </tr>
      ))}
    </SalesTable>
  );
}
