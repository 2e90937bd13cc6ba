import { X } from "lucide-react";
import { tr } from "@/i18n";
import { useOpeningFocus } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";

const NOTE_LENGTH = 100;

export interface LineNoteEditorProps {
  note: string;
  onChange: (note: string) => void;
  onClose: () => void;
}

/** What the kitchen must know of one line; every key is kept at once. */
export function LineNoteEditor({ note, onChange, onClose }: LineNoteEditorProps) {
  const field = useOpeningFocus();

  return (
    <div className="relative mt-1 w-full">
      <input
        ref={field}
        type="text"
        maxLength={NOTE_LENGTH}
        autoComplete="off"
        aria-label={tr("Ajouter une note")}
        placeholder={tr("Ex: bien cuit, sans oignon...")}
        data-scans
        value={note}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          // The Enter of a scan closes nothing; the page sells what was scanned.
          if (event.key === "Enter" && !event.defaultPrevented) onClose();
        }}
        className={cn(ds.form.input, "pe-11")}
      />
      {note && (
        <button
          type="button"
          title={tr("Effacer la note")}
          aria-label={tr("Effacer la note")}
          onClick={() => onChange("")}
          className={cn(ds.iconButton, "absolute end-0 top-0")}
        >
          <X aria-hidden size={18} />
        </button>
      )}
    </div>
  );
}
