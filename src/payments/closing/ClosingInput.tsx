import { FileText, Printer } from "lucide-react";
import { usePermissions } from "@/core/permissions/usePermissions";
import { currencySymbol, dateLocale, formatTime, tr } from "@/i18n";
import { DialogBody } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { typeAmount } from "../cash/amountKeypad";
import { AmountPad } from "../cash/AmountPad";
import type { useTypedAmount } from "../cash/useTypedAmount";
import { ClosingMessage } from "./ClosingMessage";
import { OpenTables } from "./OpenTables";
import { isSwitchedOn } from "./OpenTills";
import type { CashClosing } from "./useCashClosing";

interface ClosingInputProps {
  closing: CashClosing;
  count: Pick<ReturnType<typeof useTypedAmount<string>>, "type">;
  onCancel: () => void;
}

/** The drawer is counted, and the session closed. */
export function ClosingInput({ closing, count, onCancel }: ClosingInputProps) {
  const { can } = usePermissions();
  const { otherTill, floatText, isClosing, isRunning } = closing;
  const openedAt = new Date(closing.session?.openedAt ?? "");
  const isReading = isRunning("loadX") || isRunning("printX");

  return (
    <>
      <DialogBody className={cn("py-4", ds.keypad.body)}>
        <p className="text-sm text-muted">
          {tr("Session ouverte le")} {openedAt.toLocaleDateString(dateLocale())} {tr("à")} {formatTime(openedAt)}
        </p>
        {!otherTill && <OpenTables />}
        {otherTill && (
          <p className="mt-2 rounded-md bg-warning/10 p-3 text-sm text-warning">
            {isSwitchedOn(otherTill)
              ? tr("Cette caisse est allumée et peut encore vendre : comptez-la plutôt sur place.")
              : tr(
                  "Si cette caisse revient, les ventes qu'elle n'avait pas envoyées compteront dans la clôture suivante. Leur argent est dans le tiroir : il apparaît en plus dans l'écart.",
                )}
          </p>
        )}
        <p className="mt-1 font-medium">{tr("Saisissez le fond de caisse compte en fermeture")}</p>
        {/* No usual float is offered here: whoever takes the one that stays in the drawer has the day's cash as a shortage,
            in a Z that nobody can correct. */}
        <div className="my-3 text-center sideways:order-first sideways:my-0">
          <p className="font-bold">{tr("Tout l'argent du tiroir, fond compris")}</p>
          <output className="block truncate font-display text-4xl font-bold tabular-nums" dir="ltr">
            {floatText} <span className="text-muted">{currencySymbol()}</span>
          </output>
        </div>
        <AmountPad onKey={(key) => count.type((current) => typeAmount(current, key))} className="mt-2" />
        <ClosingMessage text={closing.message} />
        <div className="mt-3 grid grid-cols-2 gap-2">
          <POSButton
            variant="secondary"
            disabled={isReading}
            onClick={() => void closing.showXReport()}
            className="px-2 text-sm"
          >
            <FileText aria-hidden size={18} />
            {isRunning("loadX") ? tr("Chargement...") : tr("Voir rapport X")}
          </POSButton>
          <POSButton
            variant="secondary"
            disabled={isReading}
            onClick={() => void closing.printCurrentXReport()}
            className="px-2 text-sm"
          >
            <Printer aria-hidden size={18} />
            {isRunning("printX") ? tr("Impression...") : tr("Imprimer ticket X")}
          </POSButton>
        </div>
      </DialogBody>
      <footer className="flex shrink-0 items-center gap-2 border-t border-border px-5 py-3">
        <POSButton variant="secondary" disabled={isClosing} onClick={onCancel}>
          {tr("Annuler")}
        </POSButton>
        {can("close_cash_session") ? (
          <POSButton
            variant="danger"
            disabled={isClosing}
            onClick={() => void closing.close()}
            className="min-w-0 flex-1 px-3"
          >
            {isClosing ? tr("Cloture...") : tr("Cloturer la caisse")}
          </POSButton>
        ) : (
          <p className="flex-1 text-center text-sm text-muted">{tr("Cloture reservee au gerant")}</p>
        )}
      </footer>
    </>
  );
}
