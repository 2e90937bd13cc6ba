import { customerTranslate } from "@/customers/i18n";
import { useOpeningFocus } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";
import { ChoiceChips } from "./ChoiceChips";
import { withComma } from "./typedNumbers";

const OTHER = "other";

interface PresetPickerProps {
  label: string;
  presets: readonly number[];
  presetLabel?: (preset: number) => string;
  value: string;
  /** The value was typed rather than picked. */
  isCustom: boolean;
  suffix: string;
  onChange: (value: string, isCustom: boolean) => void;
}

/** The usual values with a tap, any other one typed. */
export function PresetPicker({
  label,
  presets,
  presetLabel = String,
  value,
  isCustom,
  suffix,
  onChange,
}: PresetPickerProps) {
  const choices = [
    ...presets.map((preset) => ({ key: withComma(preset), label: presetLabel(preset) })),
    { key: OTHER, label: customerTranslate("Autre…") },
  ];
  const select = (key: string) => (key === OTHER ? onChange(value, true) : onChange(key, false));

  return (
    <div className="flex flex-wrap items-center gap-2">
      <ChoiceChips label={label} choices={choices} selected={isCustom ? OTHER : value} onSelect={select} />
      {isCustom && (
        <TypedValue label={label} value={value} suffix={suffix} onChange={(typed) => onChange(typed, true)} />
      )}
    </div>
  );
}

function TypedValue({
  label,
  value,
  suffix,
  onChange,
}: Pick<PresetPickerProps, "label" | "value" | "suffix"> & { onChange: (value: string) => void }) {
  const field = useOpeningFocus();

  return (
    <span className="flex items-center gap-2">
      <input
        ref={field}
        aria-label={customerTranslate("{{p0}} (valeur personnalisée)", { p0: label })}
        inputMode="decimal"
        autoComplete="off"
        value={value}
        onChange={({ target }) => onChange(target.value)}
        className={cn(ds.input, "w-24 tabular-nums")}
      />
      <span className="text-sm text-muted">{suffix}</span>
    </span>
  );
}
