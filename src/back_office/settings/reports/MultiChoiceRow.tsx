/*
 * Shows a settings row of buttons that are switched on and off one by one. The pressed state comes
 * from the caller's values, and a press hands back the whole new list, so nothing changes on
 * screen until the caller passes that list in again.
 */
import type { ReactNode } from "react";
import { cn } from "@/ui/kit";
import { type Choice, SettingsRow } from "@/ui/settings";

interface MultiChoiceRowProps<Value> {
  label: string;
  description?: ReactNode;
  options: readonly Choice<Value>[];
  values: readonly Value[];
  onChange: (values: Value[]) => void;
}

/** Any of a few options, also none of them. */
export function MultiChoiceRow<Value extends string>({
  label,
  description,
  options,
  values,
  onChange,
}: MultiChoiceRowProps<Value>) {
  // Built from the options, so the result keeps their order and drops values that are not among
  // them. With options PDF, EXCEL, CSV and values [CSV], pressing PDF gives [PDF, CSV]; pressing
  // CSV then gives [PDF].
  const toggle = (value: Value) =>
    onChange(
      options
        .map((option) => option.value)
        .filter((other) => (other === value ? !values.includes(value) : values.includes(other))),
    );

  return (
    <SettingsRow label={label} description={description}>
      <span role="group" aria-label={label} className="flex flex-wrap justify-end gap-1.5">
        {options.map((option) => {
          const isPressed = values.includes(option.value);

          return (
            <button
              key={option.value}
              type="button"
              aria-pressed={isPressed}
              onClick={() => toggle(option.value)}
              className={cn(
                "min-h-11 rounded-md border px-3.5 text-sm font-semibold transition-colors",
                isPressed
                  ? "border-action bg-action/10 text-action-text"
                  : "border-border bg-background text-muted can-hover:text-main",
              )}
            >
              {option.label}
            </button>
          );
        })}
      </span>
    </SettingsRow>
  );
}
