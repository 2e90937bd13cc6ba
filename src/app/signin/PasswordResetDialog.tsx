import { Loader2, MailCheck } from "lucide-react";
import { type FormEvent, useState } from "react";
import { requestPasswordReset } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";
import { FIELD } from "./fieldStyle";
import { validateLoginEmail } from "./signIn";

function usePasswordReset(initialEmail: string) {
  const [email, setEmail] = useState(initialEmail);
  const [error, setError] = useState<string>();
  const [message, setMessage] = useState<string>();
  const [isSending, setSending] = useState(false);

  const send = async (event: FormEvent) => {
    event.preventDefault();
    const address = email.trim();
    const problem = validateLoginEmail(address);
    setError(problem);
    if (problem) return;

    setMessage(undefined);
    setSending(true);

    try {
      setMessage(await requestPasswordReset(authStore.getState().apiUrl, address));
    } catch {
      setError(tr("Erreur reseau. Reessayez plus tard."));
    } finally {
      setSending(false);
    }
  };

  const type = (text: string) => {
    setEmail(text);
    setError(undefined);
  };

  return { email, type, error, message, isSending, send };
}

export function PasswordResetDialog({ initialEmail, onClose }: { initialEmail: string; onClose: () => void }) {
  const { email, type, error, message, isSending, send } = usePasswordReset(initialEmail);

  return (
    <ModalShell
      title={tr("Reinitialiser le mot de passe")}
      onClose={onClose}
      maxWidth="max-w-md"
      footer={
        <POSButton variant="secondary" className="w-full" onClick={onClose}>
          {tr("Fermer")}
        </POSButton>
      }
    >
      <section className="flex flex-col gap-4">
        <div className="flex items-center gap-3">
          <span
            aria-hidden
            className="grid size-9 shrink-0 place-items-center rounded-full bg-action/10 font-display font-bold text-action-text"
          >
            A
          </span>
          <div>
            <h3 className="font-semibold text-main">{tr("Par email")}</h3>
            <p className="text-sm text-muted">{tr("Necessite un serveur email configure")}</p>
          </div>
        </div>
        {message ? (
          <div role="status" className="flex flex-col gap-3">
            <p className="flex gap-3 rounded-md bg-action/10 p-4 text-main">
              <MailCheck aria-hidden size={20} className="mt-0.5 shrink-0 text-action-text" />
              {tr(message)}
            </p>
            <p className="text-sm text-muted">{tr("Verifiez votre boite mail (et le spam). Lien valide 1 heure.")}</p>
          </div>
        ) : (
          <form noValidate onSubmit={(event) => void send(event)} className="flex flex-col gap-3">
            <input
              type="email"
              aria-label={tr("Email")}
              aria-invalid={error !== undefined}
              autoComplete="email"
              placeholder={tr("vous@exemple.com")}
              value={email}
              onChange={(event) => type(event.target.value)}
              className={FIELD}
            />
            {error && (
              <p role="alert" className="text-sm text-error">
                {error}
              </p>
            )}
            <POSButton type="submit" variant="action" disabled={isSending || email.trim() === ""} className="w-full">
              {isSending && <Loader2 aria-hidden size={20} className="animate-spin" />}
              {isSending ? tr("Envoi...") : tr("Envoyer le lien par email")}
            </POSButton>
          </form>
        )}
      </section>
    </ModalShell>
  );
}
