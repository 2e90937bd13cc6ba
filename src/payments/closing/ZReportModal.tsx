import { ArrowLeft } from "lucide-react";
import { useId } from "react";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { tr } from "@/i18n";
import { DialogFrame, DialogHeader, ModalShell } from "@/ui/dialogs";
import { useHandTyping } from "@/ui/keyboard";
import { cn, ds, POSButton } from "@/ui/kit";
import { amountAfterKey } from "../cash/amountKeypad";
import { ClosingInput } from "./ClosingInput";
import { XReportView, ZReportView } from "./ClosingReports";
import { type CashClosing, type ClosingStep, useCashClosing } from "./useCashClosing";

const titleOf = (step: ClosingStep): string =>
  step === "input" ? tr("Cloture de caisse") : step === "x-report" ? tr("Rapport X (en cours)") : tr("Rapport Z — Clôture");

function ClosingDialog({ closing, onClose }: { closing: CashClosing; onClose: () => void }) {
  const id = useId();
  const { step, setFloatText, backToInput } = closing;
  const type = useHandTyping((key) => {
    if (step === "input") setFloatText((current) => amountAfterKey(current, key) ?? current);
  });
  return (
    <DialogFrame label={tr("Cloture de caisse")} describedBy={id} maxWidth="max-w-md" onDismiss={onClose} onKeyDown={type}>
      <DialogHeader onClose={step === "report" ? onClose : undefined}>
        <h2 id={id} className={cn(ds.text.dialogTitle, "min-w-0 flex-1")}>
          {titleOf(step)}
        </h2>
        {step === "x-report" && (
          <button type="button" onClick={backToInput} className={cn(ds.button.base, ds.button.ghost, "focus-halo h-11 px-3")}>
            <ArrowLeft aria-hidden size={18} className="rtl:-scale-x-100" />
            {tr("Retour")}
          </button>
        )}
      </DialogHeader>
      {step === "input" && <ClosingInput closing={closing} onCancel={onClose} />}
      {step === "x-report" && <XReportView closing={closing} />}
      {step === "report" && <ZReportView closing={closing} onClose={onClose} />}
    </DialogFrame>
  );
}

/** Counts the drawer, closes the till's cash session and shows its report. */
export function ZReportModal({ onClose }: { onClose: () => void }) {
  const closing = useCashClosing();
  const leave = () => {
    // The report of a closing under way would be shown to nobody.
    if (closing.isClosing) return;
    onClose();
    if (closing.step === "report") staffLockStore.getState().lock();
  };
  if (closing.session || closing.step === "report") return <ClosingDialog closing={closing} onClose={leave} />;
  if (!closing.isSynced) return null;
  return (
    <ModalShell
      title={tr("Aucune session de caisse ouverte")}
      maxWidth="max-w-sm"
      onClose={leave}
      footer={
        <POSButton variant="action" onClick={leave} className="w-full">
          {tr("Fermer")}
        </POSButton>
      }
    >
      <p className="text-muted">{tr("Ouvrez la caisse pour obtenir un ticket X ou Z. Les Z deja faits se reimpriment depuis Rapports X/Z.")}</p>
    </ModalShell>
  );
}
