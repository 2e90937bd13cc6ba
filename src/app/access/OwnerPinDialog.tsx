import { Delete, ShieldCheck } from "lucide-react";
import { useId, useState } from "react";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame } from "@/ui/dialogs";
import { CloseButton, cn, ds } from "@/ui/kit";
import { useIsShown } from "@/ui/page/useIsShown";

interface OwnerPinDialogProps {
  title: string;
  description?: string;
  minDigits: number;
  maxDigits: number;
  verify: (code: string) => Promise<boolean>;
  errorText: string;
  onSuccess: () => void;
  onCancel: () => void;
}

const key =
  "focus-halo grid h-14 place-items-center rounded-md font-display text-xl font-semibold transition-colors select-none disabled:opacity-40";
const digitKey = `${key} bg-surface-2 text-main can-hover:bg-border active:bg-border`;

/** Asks for a code on keys of its own; a physical keyboard reaches them like any other button. */
export function OwnerPinDialog({
  title,
  description,
  minDigits,
  maxDigits,
  verify,
  errorText,
  onSuccess,
  onCancel,
}: OwnerPinDialogProps) {
  const id = useId();
  const [digits, setDigits] = useState("");
  const [error, setError] = useState("");
  const [isBusy, setBusy] = useState(false);
  const isShown = useIsShown();

  const press = (digit: number) => {
    if (digits.length >= maxDigits) return;
    setDigits(digits + digit);
    setError("");
  };

  const validate = async () => {
    setBusy(true);
    // A device that cannot check a code lets nobody in.
    const isRight = await verify(digits).catch(() => false);
    // Closed meanwhile: whoever gave up no longer wants what the code was for.
    if (!isShown.current) return;

    setBusy(false);

    if (isRight) {
      onSuccess();
      return;
    }

    setError(errorText);
    setDigits("");
  };

  return (
    <DialogFrame label={title} describedBy={description && id} maxWidth="max-w-80" onDismiss={onCancel}>
      <DialogBody>
        <div className="flex items-center gap-3">
          <span
            aria-hidden
            className="grid size-10 shrink-0 place-items-center rounded-full bg-warning/15 text-warning"
          >
            <ShieldCheck size={20} />
          </span>
          <h2 className={cn(ds.text.dialogTitle, "min-w-0 flex-1")}>{title}</h2>
          <CloseButton onClick={onCancel} className="-me-2" />
        </div>
        {description && (
          <p id={id} className="mt-3 text-center text-sm text-muted">
            {description}
          </p>
        )}
        <div role="img" aria-label={`${digits.length}/${maxDigits}`} className="my-5 flex justify-center gap-4">
          {Array.from({ length: maxDigits }, (_, index) => (
            <span
              key={index}
              className={cn(
                "size-3.5 rounded-full border-2 transition-colors",
                index < digits.length ? "border-action bg-action" : "border-light",
              )}
            />
          ))}
        </div>
        <p role="alert" className="mb-3 min-h-5 text-center text-sm font-medium text-error">
          {error}
        </p>
        <div dir="ltr" className="grid grid-cols-3 gap-2">
          {[1, 2, 3, 4, 5, 6, 7, 8, 9].map((digit) => (
            <button key={digit} type="button" onClick={() => press(digit)} className={digitKey}>
              {digit}
            </button>
          ))}
          <button
            type="button"
            aria-label={tr("Effacer")}
            onClick={() => setDigits(digits.slice(0, -1))}
            className={cn(key, "text-muted can-hover:bg-surface-2")}
          >
            <Delete aria-hidden size={22} />
          </button>
          <button type="button" onClick={() => press(0)} className={digitKey}>
            0
          </button>
          <button
            type="button"
            disabled={digits.length < minDigits || isBusy}
            onClick={() => void validate()}
            className={cn(key, "bg-action text-action-foreground")}
          >
            {isBusy ? "..." : "OK"}
          </button>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
