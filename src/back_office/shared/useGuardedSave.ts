import { useState } from "react";
import { failedAnswer, isNetworkError } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { RefusedEntry } from "@/ui/settings";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";

interface GuardedSave {
  isDirty: boolean;
  /** False while nothing may be sent, such as before a photo has arrived. */
  canSave?: boolean;
  /** Sends what was edited, and ends with what follows. Throws `RefusedEntry` for what has to be corrected first. */
  write: () => Promise<void>;
  /** Tells the person why nothing was saved. */
  onFailed?: (error: unknown) => void;
  /** For a form that stays: puts back what was there before the edits. */
  discard?: () => void;
}

/** Why a save failed: in the server's words, or in ours where it gave none. */
export function saveFailureText(error: unknown): string {
  if (failedAnswer(error).status) return apiErrorMessage(error, tr("Erreur"));
  if (isNetworkError(error)) return tr("Serveur injoignable. Réessayez dans un instant.");
  return (error instanceof Error && error.message) || tr("Erreur");
}

const tellFailure = (error: unknown) => toast(saveFailureText(error), "error");

/**
 * Saves a form, once at a time. Leaving it with edits asks first, and a save that fails keeps the person there with
 * what was typed.
 */
export function useGuardedSave({ isDirty, canSave = true, write, onFailed = tellFailure, discard }: GuardedSave): {
  isSaving: boolean;
  save: () => Promise<boolean>;
} {
  const [isSaving, setSaving] = useState(false);

  const save = async (): Promise<boolean> => {
    if (isSaving || !canSave) return false;
    setSaving(true);

    try {
      await write();
      return true;
    } catch (error) {
      if (error instanceof RefusedEntry) toast(error.message, "error");
      else onFailed(error);
      return false;
    } finally {
      setSaving(false);
    }
  };

  useUnsavedGuard(isDirty, isSaving ? stillSaving : save, discard);
  return { isSaving, save };
}
