import { Banknote, LogOut, X } from "lucide-react";
import { useId, useRef, useState } from "react";
import { useStore } from "zustand";
import { SOLD_UNOPENED_KEY } from "@/core/cash/openedAt";
import { failedAnswer } from "@/core/http/failures";
import { storage } from "@/core/lib/storage";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { currencySymbol, formatDayAndTime, formatMoney, tr } from "@/i18n";
import { amountAfterKey, typeAmount } from "@/payments/cash/amountKeypad";
import { AmountPad } from "@/payments/cash/AmountPad";
import { FloatPresets } from "@/payments/cash/FloatPresets";
import { useTypedAmount } from "@/payments/cash/useTypedAmount";
import { sendUnsentMoney } from "@/payments/closing/unsentMoney";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { DialogBody, DialogFrame, useConfirm } from "@/ui/dialogs";
import { useHandTyping } from "@/ui/keyboard";
import { cn, ds, POSButton } from "@/ui/kit";
import { useIsShown } from "@/ui/page/useIsShown";

function openingErrorText(error: unknown): string {
  const { status } = failedAnswer(error);
  if (status === undefined) return tr("Serveur inaccessible — verifiez que le backend est demarre");
  if (status === 401) return tr("Serveur refuse la session — la caisse reste disponible hors ligne");
  return tr("Erreur lors de l'ouverture ({{p0}})", { p0: status });
}

/** The drawer was counted without this till: whoever stands at it would take the question for a fault. */
function ClosedElsewhereNote() {
  const closed = useStore(cashSessionStore, (state) => state.closedElsewhere);
  if (!closed) return null;
  const { by, from, closedAt } = closed;

  return (
    <p role="status" className="mt-4 rounded-md bg-info-solid/10 p-3 text-sm text-info">
      {tr("Cette caisse a été clôturée le {{p0}} par {{p1}}, depuis « {{p2}} ».", {
        p0: formatDayAndTime(closedAt),
        p1: by ?? tr("un collègue"),
        p2: from,
      })}{" "}
      {tr("Les ventes qu'elle envoie encore comptent dans la prochaine clôture.")}
    </p>
  );
}

/** What was counted so far, and why it could not be saved. */
export function useOpeningCount() {
  const [text, setText] = useState("0");
  const [error, setError] = useState("");
  return { text, setText, error, setError };
}

interface CashOpeningDialogProps extends ReturnType<typeof useOpeningCount> {
  /** Back to the order that was about to be paid. Without it, the only other way out is to sign out. */
  onLeave?: () => void;
}

/**
 * Asks how much cash the drawer starts with. Nothing is sold on this till before the drawer is open. Its count is the
 * gate's: the dialog goes whenever the server does, also when that fails while it opens the drawer.
 */
export function CashOpeningDialog({ text, setText, error, setError, onLeave }: CashOpeningDialogProps) {
  const id = useId();
  const { confirm, dialog } = useConfirm();
  const [isSending, setSending] = useState(false);
  const isOpening = useStore(cashSessionStore, (state) => state.isOpening) || isSending;
  const isShown = useIsShown();
  const amount = Number(text) || 0;
  // What is typed after the question has come back is a new count too.
  const count = useTypedAmount(text, setText, "0");

  const open = async () => {
    setError("");
    setSending(true);

    try {
      // What was sold without the server is in this count, and a plain server may take what arrives after the opening
      // for more cash. The question itself cannot wait for it: it would come and go under the fingers with each try.
      await sendUnsentMoney();
      // It gave way to the next customers, whose cash is not in the count: whoever has counted presses again.
      if (isShown.current) await cashSessionStore.getState().openSession(Number(count.latest.current) || 0);
    } catch (failure) {
      setError(openingErrorText(failure));
    } finally {
      setSending(false);
    }
  };

  const signOut = async () => {
    if (await confirm(tr("Se deconnecter"), tr("Annuler l'ouverture de caisse et se deconnecter ?"), "warning"))
      staffLockStore.getState().lock();
  };

  const hasTyped = useRef(false);
  const type = useHandTyping((key) => {
    if (count.type((current) => amountAfterKey(current, key))) hasTyped.current = true;
    else if (key.key === "Enter" && hasTyped.current) void open();
  });

  return (
    <>
      <DialogFrame
        label={tr("Ouverture de caisse")}
        describedBy={id}
        maxWidth="max-w-[26rem]"
        className={ds.keypad.dialog}
        focus="dialog"
        onEscape={onLeave}
        onKeyDown={type}
        data-toasts="foot"
      >
        <DialogBody className={ds.keypad.body}>
          <div className="flex items-center gap-3">
            <span
              aria-hidden
              className="grid size-11 shrink-0 place-items-center rounded-full bg-action/12 text-action-text"
            >
              <Banknote size={22} />
            </span>
            <div className="min-w-0 flex-1">
              <h2 className={ds.text.dialogTitle}>{tr("Ouverture de caisse")}</h2>
              <p id={id} className="text-sm text-muted">
                {tr("Saisissez le fond de caisse initial")}
              </p>
            </div>
            {onLeave ? (
              <button type="button" aria-label={tr("Annuler")} onClick={onLeave} className={cn(ds.iconButton, "-me-2")}>
                <X aria-hidden size={20} />
              </button>
            ) : (
              <button
                type="button"
                aria-label={tr("Deconnexion")}
                title={tr("Deconnexion")}
                onClick={() => void signOut()}
                className={cn(ds.iconButton, "-me-2")}
              >
                <LogOut aria-hidden size={20} className="rtl:-scale-x-100" />
              </button>
            )}
          </div>

          <ClosedElsewhereNote />
          <output className="my-5 block truncate text-center font-display text-5xl font-bold tabular-nums" dir="ltr">
            {text} <span className="text-muted">{currencySymbol()}</span>
          </output>

          {storage.get(SOLD_UNOPENED_KEY) ? (
            // In the place of the usual floats: whoever taps one by heart has the cash of before as a surplus in the Z.
            <p className="grid h-11 place-items-center font-bold">{tr("Tout l'argent du tiroir, fond compris")}</p>
          ) : (
            <FloatPresets amount={amount} onChoose={count.choose} />
          )}
          <AmountPad onKey={(key) => count.type((current) => typeAmount(current, key))} className="mt-3" />

          {error && (
            <p role="alert" className="mt-3 rounded-md bg-error/10 p-3 text-center text-sm font-medium text-error">
              {error}
            </p>
          )}
          <POSButton
            variant="action"
            size="lg"
            disabled={isOpening}
            onClick={() => void open()}
            className="mt-4 w-full"
          >
            {isOpening ? tr("Ouverture...") : tr("Ouvrir la caisse — {{p0}}", { p0: formatMoney(amount) })}
          </POSButton>
        </DialogBody>
      </DialogFrame>
      {dialog}
    </>
  );
}
