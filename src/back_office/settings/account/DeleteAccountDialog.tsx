import { type FormEvent, useState } from "react";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { ds, POSButton } from "@/ui/kit";

interface DeleteAccountDialogProps {
  isSending: boolean;
  onClose: () => void;
  onConfirm: (password: string) => void;
}

export function DeleteAccountDialog({ isSending, onClose, onConfirm }: DeleteAccountDialogProps) {
  const [password, setPassword] = useState("");

  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (password && !isSending) onConfirm(password);
  };

  return (
    <DialogFrame
      label={tr("Confirmation suppression compte")}
      maxWidth="max-w-md"
      onDismiss={isSending ? undefined : onClose}
    >
      <DialogHeader onClose={onClose} isBusy={isSending}>
        {tr("Confirmer la suppression")}
      </DialogHeader>
      <DialogBody>
        <form onSubmit={submit} className="flex flex-col gap-4">
          <p className="text-[15px] leading-relaxed text-muted">
            {tr("Entrez votre mot de passe pour confirmer. Vous aurez 30 jours pour annuler en vous reconnectant.")}
          </p>
          <input
            autoFocus
            type="password"
            autoComplete="current-password"
            aria-label={tr("Mot de passe")}
            placeholder={tr("Mot de passe")}
            value={password}
            onChange={(event) => setPassword(event.target.value)}
            className={ds.form.input}
          />
          <div className={ds.dialogActions}>
            <POSButton variant="secondary" disabled={isSending} onClick={onClose}>
              {tr("Annuler")}
            </POSButton>
            <POSButton type="submit" variant="danger" disabled={isSending || password === ""}>
              {isSending ? tr("Envoi...") : tr("Supprimer")}
            </POSButton>
          </div>
        </form>
      </DialogBody>
    </DialogFrame>
  );
}
