import { type LucideIcon, X } from "lucide-react";
import { type ReactNode, useCallback, useRef, useState } from "react";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { PickerPopover } from "./PickerPopover";

export interface PickerFieldProps {
  icon: LucideIcon;
  label: string;
  /** What the field holds, in words; empty when it holds nothing. */
  text: string;
  placeholder: string;
  disabled?: boolean;
  /** Given while the value can be cleared. */
  onClear?: () => void;
  onOpen?: () => void;
  onClosed?: () => void;
  className?: string;
  children: (close: () => void) => ReactNode;
}

/** The button that shows a date or a time, and the panel under it. */
export function PickerField({
  icon: Icon,
  label,
  text,
  placeholder,
  disabled,
  onClear,
  onOpen,
  onClosed,
  className,
  children,
}: PickerFieldProps) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const close = useCallback(() => {
    setOpen(false);
    onClosed?.();
  }, [onClosed]);

  return (
    <div className={cn("relative", className)}>
      <button
        ref={button}
        type="button"
        aria-label={label}
        aria-haspopup="dialog"
        aria-expanded={open}
        title={text || undefined}
        disabled={disabled}
        onClick={() => {
          onOpen?.();
          setOpen(true);
        }}
        className={cn(
          "focus-halo flex h-11 w-full items-center gap-2 rounded-md border border-border bg-surface px-3 text-start text-sm transition-colors can-hover:border-light disabled:opacity-50",
          open && "border-action-text",
          onClear && "pe-11",
        )}
      >
        <Icon aria-hidden size={16} className="shrink-0 text-muted" />
        <span className={cn("min-w-0 flex-1 truncate tabular-nums", text ? "text-main" : "text-muted")}>
          {text || placeholder}
        </span>
      </button>
      {onClear && (
        <button
          type="button"
          aria-label={tr("{{p0}} : effacer", { p0: label })}
          onClick={onClear}
          className="absolute end-0 top-0 flex size-11 items-center justify-center rounded-md text-muted can-hover:text-main focus-visible:-outline-offset-4"
        >
          <X aria-hidden size={16} />
        </button>
      )}
      {open && (
        <PickerPopover anchor={button} label={label} onClose={close}>
          {children(close)}
        </PickerPopover>
      )}
    </div>
  );
}
