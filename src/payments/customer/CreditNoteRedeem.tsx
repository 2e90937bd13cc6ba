import { useState } from "react";
import { notifStore } from "@/core/notify/notifStore";
import { formatMoney, tr } from "@/i18n";
import { useOpeningFocus } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { useIsShown } from "@/ui/page/useIsShown";
import { validateCreditNote } from "../credits/creditNotes";

const MAX_CODE_LENGTH = 10;

interface ValidNote {
  code: string;
  available: number;
}

/** What a code is worth now, or why it is worth nothing. */
async function check(code: string): Promise<ValidNote | string> {
  try {
    const { valid, creditNote, message } = await validateCreditNote(code);
    // It may have paid for something before: only the rest is left.
    if (valid && creditNote) return { code: creditNote.code, available: creditNote.remainingAmount };
    return message ?? tr("Avoir introuvable ou deja utilise");
  } catch {
    return tr("Erreur de verification");
  }
}

export interface CreditNoteUse {
  /** Takes what the credit note can still pay, and its code. False refuses it. The dialog closes itself. */
  onApply: (available: number, code: string) => boolean | Promise<boolean>;
  onClose: () => void;
}

interface CreditNoteRedeemProps extends CreditNoteUse {
  code: string;
  onCodeChange: (code: string) => void;
}

export function CreditNoteRedeem({ code, onCodeChange, onApply, onClose }: CreditNoteRedeemProps) {
  const field = useOpeningFocus();
  const [note, setNote] = useState<ValidNote | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [busy, setBusy] = useState<"checking" | "applying" | null>(null);
  const isShown = useIsShown();

  const validate = async () => {
    if (!code.trim() || busy) return;

    setBusy("checking");
    setError(null);
    const outcome = await check(code.trim());
    setNote(typeof outcome === "string" ? null : outcome);
    setError(typeof outcome === "string" ? outcome : null);
    setBusy(null);
  };

  const apply = async () => {
    if (!note || busy) return;

    setBusy("applying");
    setError(null);
    const isTaken = await Promise.resolve()
      .then(() => onApply(note.available, note.code))
      .catch(() => false);

    if (isTaken) {
      notifStore
        .getState()
        .addNotif(
          tr("Avoir {{p0}} applique (-{{p1}})", { p0: note.code, p1: formatMoney(note.available, { compact: true }) }),
          "success",
        );
      // Closed by hand meanwhile, the dialog on screen may be the next order's.
      if (isShown.current) onClose();
    } else setError(tr("Erreur lors de l application de l avoir"));
    setBusy(null);
  };

  return (
    <>
      <input
        ref={field}
        type="text"
        value={code}
        // The note below belongs to the code above it.
        readOnly={busy !== null}
        onChange={(event) => {
          onCodeChange(event.target.value.toUpperCase().slice(0, MAX_CODE_LENGTH));
          setNote(null);
        }}
        onKeyDown={(event) => {
          if (event.key === "Enter") void validate();
        }}
        placeholder={tr("Code avoir (AV-XXXXXX)")}
        aria-label={tr("Code avoir (AV-XXXXXX)")}
        autoComplete="off"
        autoCapitalize="characters"
        spellCheck={false}
        className={cn(
          ds.form.input,
          "h-14 text-lg font-semibold tracking-wide placeholder:text-base placeholder:font-normal placeholder:tracking-normal",
        )}
      />
      {!note && (
        <POSButton variant="action" disabled={busy !== null} onClick={() => void validate()}>
          {busy === "checking" ? "..." : tr("Verifier le code")}
        </POSButton>
      )}
      {error && (
        <p role="alert" className="font-medium text-error">
          {error}
        </p>
      )}
      {note && (
        <div className="flex flex-col gap-3 rounded-md border border-border bg-surface-2 p-4">
          <p role="status" className="flex flex-wrap items-baseline justify-between gap-2">
            <span className="font-semibold">{note.code}</span>
            <span className="text-2xl font-bold tabular-nums">{formatMoney(note.available, { compact: true })}</span>
          </p>
          <POSButton variant="action" disabled={busy !== null} onClick={() => void apply()}>
            {busy === "applying" ? tr("Application...") : tr("Utiliser l'avoir")}
          </POSButton>
        </div>
      )}
    </>
  );
}
