import { useId, useState } from "react";
import { Field, missingFrame } from "@/back_office/shared/Field";
import { cn, ds } from "@/ui/kit";
import { parseDecimalInput } from "../formulas/formulaForm";

interface NumberFieldProps {
  label: string;
  value: number | null | undefined;
  /** Null for an empty field, NaN for what is no number. */
  onChange: (value: number | null) => void;
  error?: string | false;
  className?: string;
}

/** A number that stays as it is typed. The form hears what it comes to. */
export function NumberField({ label, value, onChange, error = false, className }: NumberFieldProps) {
  const id = useId();
  const [typed, setTyped] = useState("");
  // Another value than what was typed came from elsewhere, such as another step of a list in its place.
  const text = Object.is(parseDecimalInput(typed), value ?? null) ? typed : String(value ?? "");

  return (
    <Field label={label} htmlFor={id} error={error} {...(className ? { className } : {})}>
      <input
        id={id}
        inputMode="decimal"
        value={text}
        aria-invalid={Boolean(error)}
        onChange={(event) => {
          setTyped(event.target.value);
          onChange(parseDecimalInput(event.target.value));
        }}
        className={cn(ds.form.input, "tabular-nums", error && missingFrame)}
      />
    </Field>
  );
}
