/*
 * Holds the loyalty program as a pair, the saved settings and the form being typed, and takes it
 * from loading to saving. Edits touch only the form; a save validates it, may stop to ask about
 * balances, sends the edit and then puts the server's answer in place of the saved half. The
 * question is open while confirmCount is not null, and calling save(true) is the agreement to it.
 */
import { useState } from "react";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import { customerTranslate } from "@/customers/i18n";
import { useLoaded } from "@/ui/page/useLoaded";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import {
  isSameForm,
  loyaltyEdit,
  type LoyaltyForm,
  needsModeChangeConfirm,
  prepareLoyaltySave,
  rebaseForm,
  toLoyaltyForm,
} from "./loyaltyForm";
import { getLoyaltySettings, type LoyaltySettings, saveLoyaltySettings } from "./loyaltySettings";
import { mapLoyaltySaveError } from "./loyaltyTexts";

interface Program {
  saved: LoyaltySettings;
  form: LoyaltyForm;
}

const opened = (saved: LoyaltySettings): Program => ({ saved, form: toLoyaltyForm(saved) });

/** The program as the server has it and as it is being typed, from reading it to saving it. */
export function useLoyaltyProgram(onSaved?: (saved: LoyaltySettings) => void) {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const program = useLoaded("loyalty-settings", async () => opened(await getLoyaltySettings(client)));
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** How many customers the question about their balances is about. */
  const [confirmCount, setConfirmCount] = useState<number | null>(null);

  const edit = (changes: Partial<LoyaltyForm>) => {
    setError(null);
    program.change(({ saved, form }) => ({ saved, form: { ...form, ...changes } }));
  };

  /** True when everything on the screen is saved. */
  const save = async (isConfirmed = false): Promise<boolean> => {
    const current = program.peek();
    if (!current || isSaving) return false;

    const { saved, form: sent } = current;
    const input = prepareLoyaltySave(sent, saved);
    setError(input.isValid ? null : input.message);
    if (!input.isValid) return false;

    // Asked only when the mode is part of what is sent. Nothing has gone to the server yet, so
    // cancelling needs no undo.
    if (!isConfirmed && input.value.mode && needsModeChangeConfirm(sent, saved)) {
      setConfirmCount(saved.accountsWithBalance);
      return false;
    }

    setSaving(true);

    try {
      const answer = await saveLoyaltySettings(client, {
        ...loyaltyEdit(input.value, saved),
        ...(isConfirmed ? { resetBalances: true } : {}),
      });

      // Fields can still be edited while the request runs, so the form is rebuilt from the answer,
      // the form that was sent and the form as it stands now.
      program.change(({ form }) => ({ saved: answer, form: rebaseForm(answer, sent, form) }));
      setConfirmCount(null);
      notify(customerTranslate("Programme de fidélité enregistré"), "success");
      onSaved?.(answer);
      // False when something typed during the save is still unsaved, even though the request
      // succeeded.
      return !isDirty(program.peek());
    } catch (failure) {
      const refusal = mapLoyaltySaveError(failure);
      // The server can also find balances that the loaded settings did not show. Its count then
      // opens the same question, while an ordinary message closes it.
      setConfirmCount(refusal.kind === "balances" ? refusal.count : null);
      if (refusal.kind === "message") setError(refusal.text);
      return false;
    } finally {
      setSaving(false);
    }
  };

  const isDirty = (current: Program | undefined) =>
    current !== undefined && !isSameForm(current.form, toLoyaltyForm(current.saved));

  // The arrow passes no argument, so a save started by the guard never counts as agreement to
  // reset balances.
  useUnsavedGuard(isDirty(program.value), isSaving ? stillSaving : () => save());

  return {
    program: program.value,
    hasFailed: Boolean(program.error) && !program.value,
    reload: program.reload,
    isSaving,
    error,
    confirmCount,
    edit,
    save,
    cancelConfirm: () => setConfirmCount(null),
  };
}
