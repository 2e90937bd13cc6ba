import { type ComponentPropsWithRef, useEffect, useRef, useState } from "react";
import { parseStockInteger } from "@/back_office/shared/stock/stockForm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { useLatestActions } from "@/ui/page/useLatestActions";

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
  const isTyped = useRef(false);

  const end = () => {
    isTyped.current = false;
    setDraft(undefined);
    onEnd?.();
  };

  const commit = async () => {
    if (isSaving) return;

    isTyped.current = false;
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

  // A row that is scrolled out of a long list goes without its field losing the focus first.
  const { leave } = useLatestActions({ leave: () => void (isTyped.current && commit()) });
  useEffect(() => leave, [leave]);

  return (
    <input
      {...input}
      // Of a field for amounts the till knows that no scanned code belongs into it.
      inputMode="decimal"
      autoComplete="off"
      value={draft ?? value ?? ""}
      readOnly={isSaving}
      onChange={(event) => {
        isTyped.current = true;
        setDraft(event.target.value);
      }}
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
