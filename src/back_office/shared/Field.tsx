import type { ReactNode } from "react";
import { cn, ds } from "@/ui/kit";

interface FieldProps {
  label: string;
  /** The input's id. */
  htmlFor?: string;
  error?: string | false;
  hint?: string;
  className?: string;
  children: ReactNode;
}

/** An input with its name above it, and below it what is wrong or what to know. */
export function Field({ label, htmlFor, error, hint, className, children }: FieldProps) {
  const name = cn(ds.form.label, "mb-1.5 block");

  return (
    <div className={className}>
      {htmlFor ? (
        <label htmlFor={htmlFor} className={name}>
          {label}
        </label>
      ) : (
        <p className={name}>{label}</p>
      )}
      {children}
      {error && (
        <p role="alert" className="mt-1 text-sm text-error">
          {error}
        </p>
      )}
      {!error && hint && <p className="mt-1 text-sm text-muted">{hint}</p>}
    </div>
  );
}

export const missingFrame = "border-error focus:border-error focus:ring-error/15";
