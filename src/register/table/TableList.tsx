import { useStore } from "zustand";
import { tr } from "@/i18n";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import { cn, EmptyState } from "@/ui/kit";
import { roomsWithTables } from "./roomsWithTables";
import { useServedElsewhere } from "./useServedElsewhere";

export interface TableListProps {
  selectedTableId: string | null;
  onPick: (table: FloorTable) => void;
  /** Stands in a narrow column. */
  isNarrow: boolean;
}

export function TableList({ selectedTableId, onPick, isNarrow }: TableListProps) {
  const rooms = useStore(tableStore, (state) => state.rooms);
  const tables = useStore(tableStore, (state) => state.tables);
  const sessions = useStore(tableStore, (state) => state.sessions);
  const servedElsewhere = useServedElsewhere();
  const listed = roomsWithTables(rooms, tables);
  if (listed.length === 0) return <EmptyState title={tr("Aucune table : crée-les dans Tables › Éditer le plan.")} />;

  return (
    <div className="flex flex-col gap-4">
      {listed.map(({ room, tables: own }) => (
        <section key={room.id}>
          <h3 className="mb-2 font-semibold text-muted">{room.name}</h3>
          <div className={cn("grid gap-2", isNarrow ? "grid-cols-3" : "grid-cols-4 lg:grid-cols-6")}>
            {own.map((table) => {
              const isOccupied = sessions[table.id] !== undefined || servedElsewhere.has(table.id);
              const isChosen = table.id === selectedTableId;
              const stateClass = isOccupied ? "border-info bg-info/10 text-main" : "border-border bg-surface text-main";

              return (
                <button
                  key={table.id}
                  type="button"
                  aria-pressed={isChosen}
                  onClick={() => onPick(table)}
                  className={cn(
                    "focus-halo flex min-h-16 min-w-0 flex-col items-center justify-center rounded-md border-2 px-1 transition-colors",
                    isChosen ? "border-action-text bg-action text-action-foreground" : stateClass,
                  )}
                >
                  <span className="max-w-full truncate font-display text-lg font-bold">{table.name}</span>
                  <span className={cn("text-xs", !isChosen && (isOccupied ? "text-info" : "text-muted"))}>
                    {tr(isOccupied ? "Occupée" : "Libre")}
                  </span>
                </button>
              );
            })}
          </div>
        </section>
      ))}
    </div>
  );
}
