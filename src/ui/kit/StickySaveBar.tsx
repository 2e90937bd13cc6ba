import { Save, Undo2 } from "lucide-react";
import { tr } from "@/i18n";
import { LateBar } from "./LateBar";
import { POSButton } from "./POSButton";

export interface StickySaveBarProps {
  dirty: boolean;
  saving: boolean;
  onSave: () => void;
  onReset?: () => void;
  canSave?: boolean;
}

export function StickySaveBar({ dirty, saving, onSave, onReset, canSave = true }: StickySaveBarProps) {
  if (!dirty && !saving) return null;
  const label = tr("Modifications non enregistrées");

  return (
    <LateBar
      label={label}
      // Above the room that the page leaves at its end for what floats there: that room counts for what sticks, too.
      className="sticky bottom-4 z-30 mx-auto mt-6 flex w-full max-w-3xl flex-wrap items-center justify-between gap-3 rounded-lg border border-border bg-surface/95 p-3 shadow-float backdrop-blur-md"
      entrance="animate-scale-in"
    >
      <p className="px-2 text-sm font-semibold text-warning">{label}</p>
      <div className="ms-auto flex flex-wrap items-center justify-end gap-2">
        {onReset && (
          <POSButton variant="ghost" disabled={saving} onClick={onReset}>
            <Undo2 aria-hidden size={18} />
            {tr("Annuler")}
          </POSButton>
        )}
        <POSButton variant="action" disabled={saving || !canSave} onClick={onSave}>
          <Save aria-hidden size={18} />
          {saving ? tr("Enregistrement...") : tr("Enregistrer")}
        </POSButton>
      </div>
    </LateBar>
  );
}
