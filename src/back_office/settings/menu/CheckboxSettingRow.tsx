import { type ReactNode, useId } from "react";
import { cn } from "@/ui/kit";

interface CheckboxSettingRowProps {
  label: string;
  description?: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  icon?: ReactNode;
  /** Pixels beyond the usual margin. */
  indent?: number;
}

/** The whole row is the box's. */
export function CheckboxSettingRow({
  label,
  description,
  checked,
  onChange,
  icon,
  indent = 0,
}: CheckboxSettingRowProps) {
  const id = useId();

  return (
    <label
      htmlFor={id}
      style={{ paddingInlineStart: 16 + indent }}
      className="flex min-h-[50px] w-full cursor-pointer items-center gap-3 py-2 pe-4 transition-colors can-hover:bg-surface-2/60 active:bg-surface-2"
    >
      <input
        id={id}
        type="checkbox"
        aria-label={label}
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
        className="size-5 shrink-0 accent-action"
      />
      {icon}
      <span className="min-w-0">
        <span className={cn("block text-[15px] text-main", checked ? "font-semibold" : "font-medium")}>{label}</span>
        {description && <span className="mt-0.5 block text-[13px] text-muted">{description}</span>}
      </span>
    </label>
  );
}
