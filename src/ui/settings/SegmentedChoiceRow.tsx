import type { ReactNode } from "react";
import { cn } from "../kit/cn";
import { RowText, SettingsRow } from "./SettingsRow";

export interface Choice<Value> {
  value: Value;
  label: string;
  icon?: ReactNode;
}

export interface SegmentedChoiceRowProps<Value> {
  label: string;
  description?: ReactNode;
  icon?: ReactNode;
  options: readonly Choice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
}

/** One of a few options. More than three take a line of their own. */
export function SegmentedChoiceRow<Value extends string | number | boolean>({
  label,
  description,
  icon,
  options,
  value,
  onChange,
}: SegmentedChoiceRowProps<Value>) {
  const stacked = options.length > 3;
  const group = (
    <div
      role="group"
      aria-label={label}
      className={cn("flex flex-wrap gap-1 rounded-md bg-surface-2 p-1", stacked ? "w-full" : "max-w-full")}
    >
      {options.map((option) => {
        const chosen = option.value === value;

        return (
          <button
            key={String(option.value)}
            type="button"
            aria-pressed={chosen}
            onClick={() => onChange(option.value)}
            className={cn(
              "flex min-h-11 min-w-0 items-center [&>svg]:shrink-0 justify-center gap-1.5 rounded-sm px-3 text-sm font-semibold leading-tight transition-colors",
              stacked && "min-w-fit flex-1 basis-0 px-1.5",
              chosen
                ? "bg-surface text-main shadow-raised inset-ring inset-ring-border dark:bg-border"
                : "text-muted can-hover:text-main",
            )}
          >
            {option.icon}
            {option.label}
          </button>
        );
      })}
    </div>
  );

  if (!stacked) {
    return (
      <SettingsRow label={label} description={description} icon={icon}>
        {group}
      </SettingsRow>
    );
  }

  return (
    <div className="flex flex-col gap-2.5 px-4 py-3">
      <div className="flex items-center gap-3">
        <RowText label={label} description={description} icon={icon} />
      </div>
      {group}
    </div>
  );
}
