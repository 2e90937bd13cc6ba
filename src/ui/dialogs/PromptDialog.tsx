import { type FormEvent, useEffect, useId, useRef, useState } from "react";
import { tr } from "@/i18n";
import { cn } from "../kit/cn";
import { POSButton } from "../kit/POSButton";
import { ds } from "../kit/tokens";
import { DialogBody, DialogFrame } from "./DialogFrame";

export interface PromptField {
  key: string;
  label: string;
  type?: string;
  min?: number;
  placeholder?: string;
  defaultValue?: string;
}

/** What stands in each field, exactly as typed. */
export type PromptValues = Record<string, string>;

export interface PromptDialogProps {
  isOpen: boolean;
  title: string;
  /** What whoever confirms has to know. */
  message?: string | undefined;
  fields: readonly PromptField[];
  confirmText?: string;
  cancelText?: string;
  onConfirm: (values: PromptValues) => void;
  onCancel: () => void;
}

export function PromptDialog(props: PromptDialogProps) {
  return props.isOpen ? <OpenPromptDialog {...props} /> : null;
}

function OpenPromptDialog({ title, message, fields, confirmText, cancelText, onConfirm, onCancel }: PromptDialogProps) {
  const id = useId();
  const firstInput = useRef<HTMLInputElement>(null);
  const [values, setValues] = useState<PromptValues>(() =>
    Object.fromEntries(fields.map((field) => [field.key, field.defaultValue ?? ""])),
  );

  useEffect(() => {
    // The press that opened the form still has to end: it would take the selection away again.
    const timer = setTimeout(() => {
      firstInput.current?.focus();
      firstInput.current?.select();
    });

    return () => clearTimeout(timer);
  }, []);

  const submit = (event: FormEvent) => {
    event.preventDefault();
    onConfirm(values);
  };

  return (
    <DialogFrame label={title} maxWidth="max-w-sm" onDismiss={onCancel}>
      <DialogBody className="p-6">
        <form onSubmit={submit}>
          <h2 className={ds.text.dialogTitle}>{title}</h2>
          {message && <p className="mt-3 text-[15px] leading-relaxed text-muted">{message}</p>}
          {fields.map((field, index) => (
            <div key={field.key} className="mt-4">
              <label htmlFor={id + field.key} className={cn(ds.form.label, "mb-1.5 block")}>
                {field.label}
              </label>
              <input
                ref={index === 0 ? firstInput : undefined}
                id={id + field.key}
                type={field.type ?? "text"}
                min={field.min}
                step={field.type === "number" ? "any" : undefined}
                autoComplete="off"
                placeholder={field.placeholder}
                data-suggested={field.defaultValue}
                value={values[field.key] ?? ""}
                onChange={(event) => setValues((current) => ({ ...current, [field.key]: event.target.value }))}
                className={ds.form.input}
              />
            </div>
          ))}
          <div className={cn(ds.dialogActions, "mt-6")}>
            <POSButton variant="secondary" onClick={onCancel}>
              {cancelText ?? tr("Annuler")}
            </POSButton>
            <POSButton type="submit">{confirmText ?? tr("Valider")}</POSButton>
          </div>
        </form>
      </DialogBody>
    </DialogFrame>
  );
}
