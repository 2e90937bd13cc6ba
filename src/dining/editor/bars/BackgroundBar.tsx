import { Crop, ImagePlus, Minus, Plus, Trash2 } from "lucide-react";
import { tr } from "@/i18n";
import { floorPlan } from "@/tables/floor/floorPlan";
import { DEFAULT_CANVAS_WIDTH, nextCanvasWidth } from "@/tables/floor/geometry";
import type { FloorRoom, FloorTable } from "@/tables/store/floorData";
import { BarButton } from "./controls";

export interface BackgroundBarProps {
  room: FloorRoom;
  tables: readonly FloorTable[];
  onImport: () => void;
  onCrop: () => void;
  onClear: () => void;
}

/** The picture of the room on which its tables are placed. */
export function BackgroundBar({ room, tables, onImport, onCrop, onClear }: BackgroundBarProps) {
  const width = room.canvasWidth ?? DEFAULT_CANVAS_WIDTH;

  const resize = (direction: 1 | -1) => {
    const next = nextCanvasWidth(width, direction, tables);
    if (next !== width) floorPlan.resizeRoomPlan(room.id, next);
  };

  return (
    <div className="flex shrink-0 flex-wrap items-center gap-2 text-sm">
      <BarButton
        label={tr(room.backgroundUrl ? "Changer l'image de fond" : "Importer une image de fond")}
        icon={<ImagePlus aria-hidden size={18} />}
        onClick={onImport}
      />
      {room.backgroundUrl && (
        <>
          <div role="group" aria-label={tr("Taille du fond")} className="flex items-center gap-1 tabular-nums">
            <BarButton
              title={tr("Réduire le fond")}
              icon={<Minus aria-hidden size={16} />}
              onClick={() => resize(-1)}
            />
            <output className="min-w-12 text-center font-semibold">
              {Math.round((width / DEFAULT_CANVAS_WIDTH) * 100)} %
            </output>
            <BarButton title={tr("Agrandir le fond")} icon={<Plus aria-hidden size={16} />} onClick={() => resize(1)} />
          </div>
          <BarButton label={tr("Recadrer le fond")} icon={<Crop aria-hidden size={18} />} onClick={onCrop} />
          <BarButton label={tr("Retirer le fond")} icon={<Trash2 aria-hidden size={18} />} onClick={onClear} />
        </>
      )}
    </div>
  );
}
