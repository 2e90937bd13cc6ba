/*
 * Lets staff add or remove loyalty points or stamps on one account, with a written reason. The
 * outer component mounts the inner one only while the dialog is open, so the form state lives as
 * long as one opening. On submit, the typed text is checked against the known balance, sent, and
 * the result is passed to the parent before the dialog closes. Check failures and request failures
 * share one message line, and the form keeps its text so that it can be corrected.
 */
import { type SubmitEvent, useId, useState } from "react";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import { formatLoyaltyCount, loyaltyUnitWord } from "@/customers/format";
import { customerTranslate } from "@/customers/i18n";
import { adjustLoyaltyPoints, type LoyaltyAdjustResult, type LoyaltyUnit } from "@/customers/loyaltyService";
import { DialogBody, DialogFrame, useOpeningFocus } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { Field } from "../../shared/Field";
import {
  adjustmentExample,
  LOYALTY_ADJUST_REASON_LENGTH,
  loyaltyAdjustErrorText,
  validateLoyaltyAdjustment,
} from "./adjustment";

export interface LoyaltyAdjustDialogProps {
  isOpen: boolean;
  accountId: string;
  /**
   * The balance as the parent knows it: it is displayed, used to refuse a correction that would go
   * below zero, and sent along with the request.
   */
  currentPoints: number;
  /** Whose account it is. */
  accountLabel?: string;
  /**
   * Changes the wording and the example, not the arithmetic; left out, it means points.
   */
  unit?: LoyaltyUnit;
  onClose: () => void;
  /**
   * Called with the service's result before onClose, and not called when the request fails.
   */
  onAdjusted: (result: LoyaltyAdjustResult) => void;
}

/** Gives or takes points by hand, with the reason. */
export const LoyaltyAdjustDialog = ({ isOpen, ...props }: LoyaltyAdjustDialogProps) =>
  isOpen ? <OpenDialog key={props.accountId} {...props} /> : null;

/**
 * Mounted afresh for each opening, and again when accountId changes, because the account is its
 * key. An amount or reason typed for one customer therefore can't carry over to another.
 */
function OpenDialog({
  accountId,
  currentPoints,
  accountLabel,
  unit = "points",
  onClose,
  onAdjusted,
}: Omit<LoyaltyAdjustDialogProps, "isOpen">) {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const id = useId();
  const firstField = useOpeningFocus();
  // The amount stays text until it is sent, so that half-typed input such as "-" can stand in the
  // field; validateLoyaltyAdjustment turns it into a number.
  const [form, setForm] = useState({ points: "", reason: "" });
  const [message, setMessage] = useState<string | null>(null);
  const [isSending, setSending] = useState(false);

  const send = async (event: SubmitEvent) => {
    event.preventDefault();
    const check = validateLoyaltyAdjustment(form, currentPoints, unit);
    // Runs before the early return, so a valid form clears the old message and an invalid one
    // shows its own.
    setMessage(check.isValid ? null : check.message);
    // Besides stopping a second send, this narrows check to its valid form, without which points
    // and reason could not be read below.
    if (!check.isValid || isSending) return;

    setSending(true);

    try {
      // Sends the parsed points and the trimmed reason from the check, not the raw form. With a
      // balance of 120 and "-20" typed, the call carries -20 and 120.
      const result = await adjustLoyaltyPoints(client, accountId, check.points, check.reason, currentPoints);
      notify(unit === "stamps" ? customerTranslate("Tampons ajustés") : customerTranslate("Points ajustés"), "success");
      // The parent gets the new result first, then the request to close, so it can update its
      // balance while the dialog is still there.
      onAdjusted(result);
      onClose();
    } catch (error) {
      // The dialog stays open here, since onClose is reached on success alone; the text explains
      // the refusal and the form can be sent again.
      setMessage(loyaltyAdjustErrorText(error, unit));
    } finally {
      // Runs after success and failure alike, so a refused request gives back the buttons and the
      // ways to close the dialog. While it is true, the frame has no dismiss handler and both
      // buttons are disabled.
      setSending(false);
    }
  };

  const title = customerTranslate("Ajuster les {{p0}}", { p0: loyaltyUnitWord(unit) });

  return (
    <DialogFrame label={title} maxWidth="max-w-md" onDismiss={isSending ? undefined : onClose}>
      <DialogBody>
        <form onSubmit={(event) => void send(event)} className="flex flex-col gap-4">
          <div>
            <h2 className={ds.text.dialogTitle}>{title}</h2>
            <p className="text-sm text-muted">
              {accountLabel && `${accountLabel} — `}
              {customerTranslate("solde actuel : {{p0}}", { p0: formatLoyaltyCount(currentPoints, unit) })}
            </p>
          </div>
          <Field
            label={
              unit === "stamps"
                ? customerTranslate("Tampons (+ pour créditer, - pour retirer)")
                : customerTranslate("Points (+ pour créditer, - pour retirer)")
            }
            htmlFor={`${id}-points`}
          >
            {/* The numeric keyboard of phones has no minus sign. */}
            <input
              ref={firstField}
              id={`${id}-points`}
              inputMode="text"
              autoComplete="off"
              value={form.points}
              placeholder={adjustmentExample(unit)}
              onChange={({ target }) => setForm({ ...form, points: target.value })}
              className={cn(ds.form.input, "tabular-nums")}
            />
          </Field>
          <Field label={customerTranslate("Motif (obligatoire)")} htmlFor={`${id}-reason`}>
            <textarea
              id={`${id}-reason`}
              rows={3}
              maxLength={LOYALTY_ADJUST_REASON_LENGTH.max}
              value={form.reason}
              placeholder={customerTranslate("ex. Geste commercial suite à une réclamation")}
              onChange={({ target }) => setForm({ ...form, reason: target.value })}
              className={cn(ds.textarea, "w-full")}
            />
          </Field>
          {message && (
            <p role="alert" className="text-sm font-medium text-error">
              {message}
            </p>
          )}
          <div className={ds.dialogActions}>
            <POSButton variant="secondary" disabled={isSending} onClick={onClose}>
              {customerTranslate("Annuler")}
            </POSButton>
            <POSButton type="submit" variant="action" disabled={isSending}>
              {isSending ? customerTranslate("Enregistrement…") : customerTranslate("Valider")}
            </POSButton>
          </div>
        </form>
      </DialogBody>
    </DialogFrame>
  );
}
