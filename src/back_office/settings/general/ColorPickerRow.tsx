import { Check } from "lucide-react";
import { useState } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { SettingsRow } from "@/ui/settings";
import { type ColorPreset, isHexColor, normalizeHexColor } from "@/ui/theme";

interface ColorPickerRowProps {
  label: string;
  value: string | null;
  presets: readonly ColorPreset[];
  onChange: (colour: string) => void;
  disabled?: boolean;
}

export function ColorPickerRow({ label, value, presets, onChange, disabled = false }: ColorPickerRowProps) {
  const [text, setText] = useState("");
  const isWrong = text !== "" && !isHexColor(text);

  const type = (typed: string) => {
    setText(typed);
    if (isHexColor(typed)) onChange(normalizeHexColor(typed));
  };

  return (
    <SettingsRow label={label}>
      <span className="flex flex-wrap items-center justify-end gap-2">
        {presets.map((preset) => {
          const isChosen = preset.value === value?.toUpperCase();

          return (
            <button
              key={preset.value}
              type="button"
              title={preset.label}
              aria-label={preset.label}
              aria-pressed={isChosen}
              disabled={disabled}
              onClick={() => onChange(preset.value)}
              className="touch-target focus-halo relative grid size-9 place-items-center rounded-full text-white inset-ring inset-ring-black/10 disabled:opacity-50"
              style={{ backgroundColor: preset.value }}
            >
              {isChosen && <Check aria-hidden size={18} strokeWidth={3} />}
            </button>
          );
        })}
        <input
          aria-label={tr("{{p0}} : code couleur", { p0: label })}
          aria-invalid={isWrong}
          placeholder="#RRGGBB"
          maxLength={7}
          disabled={disabled}
          value={text}
          onChange={(event) => type(event.target.value)}
          className={cn(ds.input, "w-28 bg-background font-mono disabled:opacity-50", isWrong && "border-error")}
        />
      </span>
    </SettingsRow>
  );
}
