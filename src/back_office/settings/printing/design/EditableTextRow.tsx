import { ChevronRight } from "lucide-react";
import { useState } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

interface EditableTextRowProps {
  label: string;
  value: string;
  placeholder?: string;
  /** What is printed while the text is blank. */
  defaultValue?: string;
  multiline?: boolean;
  maxLength?: number;
  inputLabel?: string;
  onChange: (text: string) => void;
}

/** A printed text in one line; a tap opens its field. */
export function EditableTextRow({
  label,
  value,
  placeholder = tr("Non renseigné"),
  defaultValue,
  multiline = false,
  maxLength,
  inputLabel = label,
  onChange,
}: EditableTextRowProps) {
  const [isOpen, setOpen] = useState(false);
  const shown = value.trim() || defaultValue;
  const field = {
    "aria-label": inputLabel,
    value,
    placeholder,
    ...(maxLength === undefined ? {} : { maxLength }),
    onChange: (event: { target: { value: string } }) => onChange(event.target.value),
  };

  return (
    <div>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex min-h-[50px] w-full items-center gap-3 px-4 py-2 text-start transition-colors can-hover:bg-surface-2/60 focus-visible:-outline-offset-2"
      >
        <span className="shrink-0 text-[15px] font-medium text-main">{label}</span>
        <span
          className={cn("min-w-0 flex-1 truncate text-end text-[15px]", shown ? "text-muted" : "text-light italic")}
        >
          {shown ?? placeholder}
        </span>
        <ChevronRight
          aria-hidden
          size={18}
          className={cn("shrink-0 text-light transition-transform", isOpen ? "rotate-90" : "rtl:-scale-x-100")}
        />
      </button>
      {isOpen && (
        <div className="px-4 pb-3">
          {multiline ? (
            <textarea rows={3} {...field} className={cn(ds.textarea, "w-full bg-background")} />
          ) : (
            <input {...field} className={cn(ds.input, "w-full bg-background")} />
          )}
        </div>
      )}
    </div>
  );
}
