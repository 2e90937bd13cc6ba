import { Plus } from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";
import type { FloorRoom, FloorTable } from "@/tables/store/floorData";
import { cn, SegmentButton, SegmentedControl } from "@/ui/kit";

export interface RoomBarProps {
  rooms: readonly FloorRoom[];
  tables: readonly FloorTable[];
  currentRoomId?: string;
  onChoose: (roomId: string) => void;
  /** Given to those who may change the plan. */
  onAdd?: () => void;
  /** What may be done with the room on screen. */
  tools?: ReactNode;
  /** In place of the tab of the room on screen. */
  nameField?: ReactNode;
}

/** One tab a room. */
export function RoomBar({ rooms, tables, currentRoomId, onChoose, onAdd, tools, nameField }: RoomBarProps) {
  return (
    <SegmentedControl role="group" aria-label={tr("Salles")} className="min-w-0 shrink-0">
      {rooms.map(({ id, name }) => {
        const isCurrent = id === currentRoomId;
        if (isCurrent && nameField) return <span key={id}>{nameField}</span>;

        return (
          <span key={id} className="flex shrink-0 items-center">
            <SegmentButton active={isCurrent} onClick={() => onChoose(id)} className="h-11 px-4 text-sm">
              {name}
              <span
                className={cn("rounded-sm px-1.5 text-xs tabular-nums", isCurrent ? "bg-black/15" : "bg-surface-2")}
              >
                {tables.filter(({ roomId }) => roomId === id).length}
              </span>
            </SegmentButton>
            {isCurrent && tools}
          </span>
        );
      })}
      {onAdd && (
        <SegmentButton
          title={tr("Ajouter une salle")}
          aria-pressed={undefined}
          onClick={onAdd}
          className="h-11 px-3 text-sm"
        >
          <Plus aria-hidden size={18} />
          {tr("Salle")}
        </SegmentButton>
      )}
    </SegmentedControl>
  );
}
