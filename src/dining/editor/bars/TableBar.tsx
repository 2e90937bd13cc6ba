import { Copy, RotateCw, Trash2 } from "lucide-react";
import { tr } from "@/i18n";
import type { TableChanges } from "@/tables/floor/editActions";
import type { FloorTable } from "@/tables/store/floorData";
import { TABLE_SIZE_PRESETS } from "../editorCatalogue";
import { BarButton, CommittedInput, EditBar, Stepper } from "./controls";

export interface TableBarProps {
  table: FloorTable;
  hasSession: boolean;
  onChange: (changes: TableChanges) => void;
  onDuplicate: () => void;
  onRemove: () => void;
  onClose: () => void;
}

export const nextRotation = (rotation: number | undefined): number => ((rotation ?? 0) + 15) % 360;

const SHAPES = [
  { shape: "rect", label: () => tr("Rectangle") },
  { shape: "round", label: () => tr("Ronde") },
] as const;

export function TableBar({ table, hasSession, onChange, onDuplicate, onRemove, onClose }: TableBarProps) {
  const { name, seats, shape, width, height, rotation } = table;

  return (
    <EditBar isLabelSpare label={tr("Editer :")} onClose={onClose}>
      <CommittedInput value={name} placeholder={tr("Nom")} onCommit={(text) => text && onChange({ name: text })} />
      <Stepper
        label={tr("Places")}
        value={seats}
        isLeast={seats <= 1}
        onLess={() => onChange({ seats: seats - 1 })}
        onMore={() => onChange({ seats: seats + 1 })}
      />
      {SHAPES.map((each) => (
        <BarButton
          key={each.shape}
          label={each.label()}
          isOn={shape === each.shape}
          onClick={() => onChange({ shape: each.shape })}
        />
      ))}
      {TABLE_SIZE_PRESETS.map((size) => (
        <BarButton
          key={size.label}
          label={size.label}
          isOn={size.width === width && size.height === height}
          onClick={() => onChange({ width: size.width, height: size.height })}
        />
      ))}
      <BarButton
        title={tr("Rotation +15deg")}
        icon={<RotateCw aria-hidden size={18} />}
        onClick={() => onChange({ rotation: nextRotation(rotation) })}
      />
      <BarButton title={tr("Dupliquer (Ctrl+D)")} icon={<Copy aria-hidden size={18} />} onClick={onDuplicate} />
      <BarButton
        title={hasSession ? tr("Fermez la session avant de supprimer") : tr("Supprimer la table")}
        label={tr("Supprimer")}
        icon={<Trash2 aria-hidden size={18} />}
        isDanger
        disabled={hasSession}
        onClick={onRemove}
      />
    </EditBar>
  );
}
