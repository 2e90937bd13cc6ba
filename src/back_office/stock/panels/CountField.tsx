import { type ComponentPropsWithRef, useState } from "react";
import { parseStockInteger } from "@/back_office/shared/stock/stockForm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

interface CountFieldProps extends Omit<ComponentPropsWithRef<"input">, "value" | "onChange"> {
  value: number | null;
  /** An empty field is an answer too. */
  isOptional?: boolean;
  /** Saves another count than the one that stood there. */
  onCommit: (count: number | null) => Promise<unknown>;
  /** The field is left, whatever became of it. */
  onEnd?: () => void;
}

/** A number that is saved by leaving the field or by Enter. Escape, and what is no count, put back what was there. */
export function CountField({ value, isOptional = false, onCommit, onEnd, className, ...input }: CountFieldProps) {
  const [draft, setDraft] = useState<string>();
  const [isSaving, setSaving] = useState(false);

  const end = () => {
    setDraft(undefined);
    onEnd?.();
  };

  const commit = async () => {
    if (isSaving) return;
    const count = draft === undefined ? value : parseStockInteger(draft);
    const isInvalid = count === undefined || (count === null && !isOptional);
    if (isInvalid && draft !== undefined) toast(tr("Quantite invalide"), "error");

    if (!isInvalid && count !== value) {
      setSaving(true);
      await onCommit(count);
      setSaving(false);
    }

    end();
  };

  return (
    <input
      {...input}
      // Of a field for amounts the till knows that no scanned code belongs into it.
      inputMode="decimal"
      autoComplete="off"
      value={draft ?? value ?? ""}
      readOnly={isSaving}
      onChange={(event) => setDraft(event.target.value)}
      onBlur={() => void commit()}
      onKeyDown={(event) => {
        if (event.key === "Enter") event.currentTarget.blur();
        if (event.key !== "Escape") return;
        // Leaves the panel open.
        event.stopPropagation();
        end();
      }}
      className={cn(ds.input, "tabular-nums", className)}
    />
  );
}
