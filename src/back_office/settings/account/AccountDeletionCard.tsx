import { Trash2 } from "lucide-react";
import { useState } from "react";
import { failedAnswer } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asText } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import { hapticError, hapticSuccess } from "@/core/platform/haptics";
import { authStore } from "@/core/session/authStore";
import { dateLocale, tr } from "@/i18n";
import { POSButton } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import {
  type AccountDeletionStatus,
  cancelAccountDeletion,
  fetchAccountDeletionStatus,
  requestAccountDeletion,
} from "./accountDeletion";
import { DeleteAccountDialog } from "./DeleteAccountDialog";

/** Long enough to read what will happen. */
const SIGN_OUT_AFTER_MS = 1500;

const deletionDay = ({ effectiveAt, pendingDeletionAt }: AccountDeletionStatus) =>
  new Date(effectiveAt ?? pendingDeletionAt ?? 0).toLocaleDateString(dateLocale());

/** Asks for the end of one's own account, or calls it off. */
export function AccountDeletionCard() {
  const status = useLoaded("deletion", fetchAccountDeletionStatus);
  const [isAsking, setAsking] = useState(false);
  const [isSending, setSending] = useState(false);

  const send = async (
    call: () => Promise<void>,
    done: string,
    failed: (error: unknown) => string,
  ): Promise<boolean> => {
    const { addNotif } = notifStore.getState();
    setSending(true);

    try {
      await call();
      void hapticSuccess();
      addNotif(done, "success");
      status.reload();
      return true;
    } catch (error) {
      void hapticError();
      addNotif(failed(error), "error");
      return false;
    } finally {
      setSending(false);
    }
  };

  const request = async (password: string) => {
    const isProgrammed = await send(
      () => requestAccountDeletion(password),
      tr("Suppression programmee dans 30 jours"),
      // A restaurant's server gives its reason there.
      (error) => asText(failedAnswer(error).body.error) || apiErrorMessage(error, tr("Erreur lors de la demande")),
    );

    if (!isProgrammed) return;
    setAsking(false);
    setTimeout(() => authStore.getState().logout(), SIGN_OUT_AFTER_MS);
  };

  const cancel = () => send(cancelAccountDeletion, tr("Suppression annulee"), () => tr("Erreur lors de l'annulation"));

  const action = () => {
    if (status.value?.pendingDeletionAt) {
      return (
        <>
          <p className="rounded-md bg-surface px-3 py-2 text-sm font-semibold text-main">{`${tr("Suppression programmee le")} ${deletionDay(status.value)}.`}</p>
          <POSButton variant="secondary" disabled={isSending} onClick={() => void cancel()} className="self-start">
            {tr("Annuler la suppression")}
          </POSButton>
        </>
      );
    }

    if (status.error) {
      return (
        <POSButton variant="secondary" onClick={status.reload} className="self-start">
          {tr("Réessayer")}
        </POSButton>
      );
    }

    return (
      <POSButton
        variant="danger"
        disabled={status.value === undefined}
        aria-label={tr("Demander la suppression du compte")}
        onClick={() => setAsking(true)}
        className="self-start"
      >
        {tr("Demander la suppression")}
      </POSButton>
    );
  };

  return (
    <section className="flex flex-col gap-3 rounded-lg border border-error/40 bg-error/8 p-4">
      <h2 className="flex items-center gap-2 font-semibold text-error">
        <Trash2 aria-hidden size={20} />
        {tr("Supprimer mon compte")}
      </h2>
      <p className="text-sm leading-relaxed text-main">
        {tr(
          "Vos donnees personnelles seront anonymisees apres 30 jours. Les commandes fiscales sont conservees 6 ans (NF525 / loi anti-fraude TVA).",
        )}
      </p>
      {action()}
      {isAsking && (
        <DeleteAccountDialog
          isSending={isSending}
          onClose={() => setAsking(false)}
          onConfirm={(password) => void request(password)}
        />
      )}
    </section>
  );
}
