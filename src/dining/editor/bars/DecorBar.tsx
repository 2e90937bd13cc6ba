import { Copy, RotateCw, Trash2 } from "lucide-react";
import { tr } from "@/i18n";
import type { DecorChanges } from "@/tables/floor/editActions";
import type { FloorDecor } from "@/tables/store/floorData";
import { hasLabel, kindWord } from "../editorCatalogue";
import { BarButton, CommittedInput, EditBar, Stepper } from "./controls";
import { nextRotation } from "./TableBar";

export interface DecorBarProps {
  item: FloorDecor;
  onChange: (changes: DecorChanges) => void;
  onDuplicate: () => void;
  onRemove: () => void;
  onClose: () => void;
}

const MIN_WIDTH = 20;
const MIN_HEIGHT = 8;

export function DecorBar({ item, onChange, onDuplicate, onRemove, onClose }: DecorBarProps) {
  const { type, label = "", width, height, rotation } = item;

  return (
    <EditBar isLabelSpare label={`${tr("Decor :")} ${kindWord(type)}`} onClose={onClose}>
      {hasLabel(item) && (
        <CommittedInput value={label} placeholder={tr("Etiquette")} onCommit={(text) => onChange({ label: text })} />
      )}
      {type !== "polywall" && (
        <>
          <Stepper
            label="L"
            value={width}
            isLeast={width <= MIN_WIDTH}
            onLess={() => onChange({ width: Math.max(MIN_WIDTH, width - 20) })}
            onMore={() => onChange({ width: width + 20 })}
          />
          <Stepper
            label="H"
            value={height}
            isLeast={height <= MIN_HEIGHT}
            onLess={() => onChange({ height: Math.max(MIN_HEIGHT, height - 10) })}
            onMore={() => onChange({ height: height + 10 })}
          />
          <BarButton
            title={tr("Rotation +15deg")}
            icon={<RotateCw aria-hidden size={18} />}
            onClick={() => onChange({ rotation: nextRotation(rotation) })}
          />
        </>
      )}
      <BarButton title={tr("Dupliquer (Ctrl+D)")} icon={<Copy aria-hidden size={18} />} onClick={onDuplicate} />
      <BarButton
        title={tr("Supprimer le decor (Delete)")}
        label={tr("Supprimer")}
        icon={<Trash2 aria-hidden size={18} />}
        isDanger
        onClick={onRemove}
      />
    </EditBar>
  );
}
