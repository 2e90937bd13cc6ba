import { ArrowLeft } from "lucide-react";
import { useEffect, useId, useRef, useState } from "react";
import type { OpenTill } from "@/core/cash/openTills";
import { lockNextStart, staffLockStore } from "@/core/staff/staffLockStore";
import { tr } from "@/i18n";
import { DialogFrame, DialogHeader, ModalShell } from "@/ui/dialogs";
import { useHandTyping } from "@/ui/keyboard";
import { cn, ds, POSButton } from "@/ui/kit";
import { amountAfterKey } from "../cash/amountKeypad";
import { useTypedAmount } from "../cash/useTypedAmount";
import { cashSessionStore } from "../session/cashSessionStore";
import { ClosingInput } from "./ClosingInput";
import { XReportView, ZReportView } from "./ClosingReports";
import { type CashClosing, type ClosingStep, useCashClosing } from "./useCashClosing";

function titleOf(step: ClosingStep): string {
  if (step === "input") return tr("Cloture de caisse");
  return step === "x-report" ? tr("Rapport X (en cours)") : tr("Rapport Z — Clôture");
}

function ClosingDialog({
  closing,
  onClose,
  onCountOther,
}: { closing: CashClosing } & Pick<ClosingProps, "onClose" | "onCountOther">) {
  const id = useId();
  const { step, otherTill, floatText, setFloatText, backToInput } = closing;
  const count = useTypedAmount(floatText, setFloatText, "0");
  const type = useHandTyping((key) => {
    if (step === "input") count.type((current) => amountAfterKey(current, key));
  });

  return (
    <DialogFrame
      label={tr("Cloture de caisse")}
      describedBy={id}
      maxWidth="max-w-md"
      className={step === "input" ? ds.keypad.dialog : ""}
      focus="dialog"
      onDismiss={onClose}
      onEscape={step === "x-report" ? backToInput : undefined}
      holdsWork={step === "input" && floatText !== "0"}
      onKeyDown={type}
    >
      <DialogHeader onClose={step === "report" ? onClose : undefined}>
        <div className="min-w-0 flex-1">
          <h2 id={id} className={ds.text.dialogTitle}>
            {titleOf(step)}
          </h2>
          {otherTill && <p className="truncate text-sm font-semibold text-muted">{otherTill.name}</p>}
        </div>
        {step === "x-report" && (
          <button
            type="button"
            onClick={backToInput}
            className={cn(ds.button.base, ds.button.ghost, "focus-halo h-11 px-3")}
          >
            <ArrowLeft aria-hidden size={18} className="rtl:-scale-x-100" />
            {tr("Retour")}
          </button>
        )}
      </DialogHeader>
      {step === "input" && <ClosingInput closing={closing} count={count} onCancel={onClose} />}
      {step === "x-report" && <XReportView closing={closing} />}
      {step === "report" && <ZReportView closing={closing} onClose={onClose} onCountOther={onCountOther} />}
    </DialogFrame>
  );
}

interface ClosingProps {
  otherTill: OpenTill | undefined;
  onOwnClosed: () => void;
  onCountOther: (till: OpenTill) => void;
  onClose: () => void;
}

function Closing({ otherTill, onOwnClosed, onCountOther, onClose }: ClosingProps) {
  const closing = useCashClosing(otherTill);
  const isOwnClosed = !otherTill && closing.step === "report";

  const leave = () => {
    // The report of a closing under way would be shown to nobody.
    if (!closing.isClosing) onClose();
  };

  useEffect(() => {
    if (isOwnClosed) onOwnClosed();
  }, [isOwnClosed, onOwnClosed]);
  if (closing.session || closing.step === "report")
    return <ClosingDialog closing={closing} onClose={leave} onCountOther={onCountOther} />;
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
      <p className="text-muted">
        {tr("Ouvrez la caisse pour obtenir un ticket X ou Z. Les Z deja faits se reimpriment depuis Rapports X/Z.")}
      </p>
    </ModalShell>
  );
}

/**
 * Counts the drawer, closes the till's cash session and shows its report; then, or at once, those of tills that were
 * left open.
 */
export function ZReportModal({ till, onClose }: { till?: OpenTill; onClose: () => void }) {
  const [otherTill, setOtherTill] = useState(till);
  const hasClosedOwn = useRef(false);
  const [noteOwnClosed] = useState(() => () => {
    hasClosedOwn.current = true;
    // Many shut the tablet with the report on it: the morning would begin in their name.
    lockNextStart();
  });

  useEffect(() => {
    const { setZClosingShown } = cashSessionStore.getState();
    setZClosingShown(true);
    return () => setZClosingShown(false);
  }, []);

  const leave = () => {
    onClose();
    if (hasClosedOwn.current) staffLockStore.getState().lock();
  };

  return (
    <Closing
      key={otherTill?.sessionId}
      otherTill={otherTill}
      onOwnClosed={noteOwnClosed}
      onCountOther={setOtherTill}
      onClose={leave}
    />
  );
}
