import { Pencil } from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";

interface EditOptionsProps {
  /** What a screen reader says in its place. */
  label?: string;
  onEdit: () => void;
}

/** Small, for the whole line does the same. */
export const EditOptions = ({ label, onEdit }: EditOptionsProps): ReactNode => (
  <button
    type="button"
    aria-label={label}
    title={label}
    onClick={(event) => {
      event.stopPropagation();
      onEdit();
    }}
    className="touch-room inline-flex h-7 shrink-0 align-middle items-center gap-1 text-sm font-semibold text-action-text [--room:6px]"
  >
    <Pencil aria-hidden size={14} />
    {tr("Modifier")}
  </button>
);
