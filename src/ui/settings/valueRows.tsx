import { Minus, Plus } from "lucide-react";
import type { ComponentPropsWithRef, ReactNode } from "react";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { ds } from "../kit/tokens";
import { InputRow } from "./InputRow";
import { SettingsRow } from "./SettingsRow";

interface NumberRowProps {
  label: string;
  description?: ReactNode;
  value: number;
  min: number;
  max: number;
  onChange: (value: number) => void;
}

export function RangeSettingRow({ label, description, value, min, max, onChange }: NumberRowProps) {
  return (
    <SettingsRow label={label} description={description}>
      <input
        type="range"
        aria-label={label}
        min={min}
        max={max}
        step={1}
        value={value}
        onChange={(event) => onChange(event.target.valueAsNumber)}
        className="h-11 w-40 accent-action"
      />
      <output className="w-7 text-end font-semibold tabular-nums text-main">{value}</output>
    </SettingsRow>
  );
}

/** A value from before a smaller maximum is shown as it is, and can only be lowered. */
export function StepperSettingRow({
  label,
  description,
  value,
  min,
  max,
  unitOne,
  unitMany,
  onChange,
}: NumberRowProps & { unitOne: string; unitMany: string }) {
  const button = cn(ds.iconButton, "border border-border bg-background");

  return (
    <SettingsRow label={label} description={description}>
      <button
        type="button"
        aria-label={tr("Moins : {{p0}}", { p0: label })}
        disabled={value <= min}
        onClick={() => onChange(Math.max(min, value - 1))}
        className={button}
      >
        <Minus aria-hidden size={18} />
      </button>
      <output aria-live="polite" className="min-w-24 text-center font-semibold tabular-nums text-main">
        {value} {value > 1 ? unitMany : unitOne}
      </output>
      <button
        type="button"
        aria-label={tr("Plus : {{p0}}", { p0: label })}
        disabled={value >= max}
        onClick={() => onChange(Math.min(max, value + 1))}
        className={button}
      >
        <Plus aria-hidden size={18} />
      </button>
    </SettingsRow>
  );
}

interface SelectSettingRowProps extends ComponentPropsWithRef<"select"> {
  label: string;
  description?: ReactNode;
  options: ReadonlyArray<{ value: string | number; label: string }>;
}

export function SelectSettingRow({ label, description, options, className, ...rest }: SelectSettingRowProps) {
  return (
    <SettingsRow label={label} description={description}>
      <select aria-label={label} {...rest} className={cn(ds.select, "max-w-full bg-background", className)}>
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </select>
    </SettingsRow>
  );
}

interface TextFieldRowProps {
  label: string;
  value: string;
  onChange: (text: string) => void;
  placeholder?: string;
  type?: "text" | "password";
  helpText?: ReactNode;
}

export function TextFieldRow({ label, value, onChange, placeholder, type = "text", helpText }: TextFieldRowProps) {
  const isSecret = type === "password";

  return (
    <InputRow
      label={label}
      description={helpText}
      type={type}
      value={value}
      placeholder={placeholder}
      autoComplete={isSecret ? "new-password" : "off"}
      onChange={(event) => onChange(event.target.value)}
      // The placeholder says whether there is a secret already.
      className={isSecret ? "w-64 sm:w-80" : undefined}
    />
  );
}
