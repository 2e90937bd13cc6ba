import { UserRound } from "lucide-react";
import { useStore } from "zustand";
import { roomsWithTables } from "@/register/table/roomsWithTables";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import { cn } from "@/ui/kit";

export interface TableChoiceListProps {
  tables: readonly FloorTable[];
  selectedTableId: string | null;
  onPick: (table: FloorTable) => void;
  /** Stands in a narrow column. */
  isNarrow: boolean;
}

/** Tables to choose from, room by room, an occupied one with its guests. */
export function TableChoiceList({ tables, selectedTableId, onPick, isNarrow }: TableChoiceListProps) {
  const rooms = useStore(tableStore, (state) => state.rooms);
  const sessions = useStore(tableStore, (state) => state.sessions);
  const groups = roomsWithTables(rooms, tables);

  return (
    <div className="flex flex-col gap-4">
      {groups.map(({ room, tables: own }) => (
        <section key={room.id}>
          {groups.length > 1 && <h3 className="mb-2 text-sm font-semibold text-muted">{room.name}</h3>}
          <div className={cn("grid gap-2", isNarrow ? "grid-cols-3" : "grid-cols-4 sm:grid-cols-5")}>
            {own.map((table) => {
              const isChosen = table.id === selectedTableId;
              const covers = sessions[table.id]?.couverts;

              return (
                <button
                  key={table.id}
                  type="button"
                  aria-pressed={isChosen}
                  onClick={() => onPick(table)}
                  className={cn(
                    "focus-halo flex min-h-14 min-w-0 flex-col items-center justify-center rounded-md border-2 px-1",
                    isChosen
                      ? "border-action-text bg-action text-action-foreground"
                      : "border-border bg-surface can-hover:border-action-text",
                  )}
                >
                  <span className="max-w-full truncate font-display text-lg font-bold">{table.name}</span>
                  {covers !== undefined && (
                    <span className={cn("flex items-center gap-1 text-xs tabular-nums", !isChosen && "text-muted")}>
                      <UserRound aria-hidden size={12} />
                      {covers}
                    </span>
                  )}
                </button>
              );
            })}
          </div>
        </section>
      ))}
    </div>
  );
}
