import { Mail } from "lucide-react";
import { useState } from "react";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { sendReceiptEmail } from "@/core/orders/service/orderService";
import { tr } from "@/i18n";
import { ds, POSButton } from "@/ui/kit";

/** Sends the receipt to an address that the customer says. */
export function ReceiptEmail({ orderId }: { orderId: string }) {
  const [isOpen, setOpen] = useState(false);
  const [email, setEmail] = useState("");
  const [isSending, setSending] = useState(false);

  const send = async () => {
    setSending(true);

    try {
      await sendReceiptEmail(orderId, email);
      toast(tr("Ticket envoye a {{p0}}", { p0: email }), "success");
      setOpen(false);
      setEmail("");
    } catch (error) {
      const reason = apiErrorMessage(error, "");
      toast([tr("Erreur lors de l'envoi"), reason].filter(Boolean).join(" — "), "error");
    } finally {
      setSending(false);
    }
  };

  if (!isOpen) {
    return (
      <POSButton variant="secondary" onClick={() => setOpen(true)} className="shrink-0">
        <Mail aria-hidden size={18} />
        {tr("Envoyer par email")}
      </POSButton>
    );
  }

  const label = tr("Email du client");
  const isReady = email.includes("@") && !isSending;

  return (
    <form
      className="flex flex-col gap-3 rounded-md bg-surface-2 p-3"
      onSubmit={(event) => {
        event.preventDefault();
        if (isReady) void send();
      }}
    >
      <input
        type="email"
        inputMode="email"
        autoFocus
        value={email}
        onChange={(event) => setEmail(event.target.value)}
        placeholder={label}
        aria-label={label}
        autoComplete="off"
        className={ds.form.surfaceInput}
      />
      <div className={ds.dialogActions}>
        <POSButton variant="secondary" onClick={() => setOpen(false)}>
          {tr("Annuler")}
        </POSButton>
        <POSButton type="submit" variant="action" disabled={!isReady}>
          {isSending ? tr("Envoi...") : tr("Envoyer")}
        </POSButton>
      </div>
    </form>
  );
}
