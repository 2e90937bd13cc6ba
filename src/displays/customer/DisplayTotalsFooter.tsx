/*
 * Renders the total at the foot of the customer's screen, in a shape chosen by the step of the
 * prompt in the display state. While loyalty or tip is asked it returns early with one slim row;
 * otherwise it draws the full footer, with the lines that explain the total, the large figure and,
 * depending on the step, a word of thanks or two answer buttons. It holds no state of its own:
 * answers leave through the callbacks, and isAnswered comes back from the parent to disable both
 * buttons.
 */
import { Check } from "lucide-react";
import { formatMoney, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { type CustomerDisplayState, displaySummaryLines } from "./displayState";

interface DisplayTotalsFooterProps {
  data: CustomerDisplayState;
  /** The question on show has its answer. */
  isAnswered: boolean;
  /**
   * Reachable only in the "confirm" step, like onReportError, as no other step draws the buttons.
   */
  onConfirm: () => void;
  onReportError: () => void;
}

export function DisplayTotalsFooter({ data, isAnswered, onConfirm, onReportError }: DisplayTotalsFooterProps) {
  // Also the React key of the large figure: going from 8 to 9 mounts a new span, so display-rise
  // starts over, while an update with the same total leaves it still.
  const { total } = data;
  // Undefined without a prompt, in which case no comparison below matches and the plain footer
  // stays.
  const step = data.prompt?.step;
  const isAsking = step === "loyalty" || step === "tip";
  const isPaying = step === "pay";
  const label = isPaying ? tr("Montant à régler") : tr("Total TTC");

  if (isAsking) {
    return (
      <footer className="flex shrink-0 items-baseline justify-between gap-4 border-t border-border bg-surface px-6 py-3">
        <span className="text-xl font-semibold text-muted">{label}</span>
        <span className="font-display text-4xl font-bold tabular-nums">{formatMoney(total)}</span>
      </footer>
    );
  }

  // Can be empty, for instance for a subtotal with nothing added or taken off, and then the
  // paragraph is left out. Amounts are signed: -2 is printed as a minus sign followed by
  // formatMoney(2).
  const lines = displaySummaryLines(data);

  return (
    <footer
      className={cn(
        "shrink-0 border-t px-6 pt-4 pb-5 transition-colors duration-300",
        isPaying ? "border-action bg-action text-action-foreground" : "border-border bg-surface",
      )}
    >
      {lines.length > 0 && (
        <p className="flex flex-wrap gap-x-8 gap-y-1 pb-2 text-xl">
          {lines.map(({ label: text, amount }, index) => (
            <span key={`${index}:${text}`}>
              {text}{" "}
              <span className={cn("font-semibold tabular-nums", amount < 0 && !isPaying && "text-success")}>
                {amount < 0 && "−"}
                {formatMoney(Math.abs(amount))}
              </span>
            </span>
          ))}
        </p>
      )}
      <p className="flex flex-wrap items-baseline justify-between gap-x-6">
        <span className={cn("font-display text-3xl font-semibold", !isPaying && "text-muted")}>{label}</span>
        <span className="overflow-hidden font-display text-7xl leading-none font-bold tabular-nums">
          <span key={total} className="display-rise">
            {formatMoney(total)}
          </span>
        </span>
      </p>
      {isPaying && <p className="pt-2 text-2xl font-medium">{tr("Merci ! Vous pouvez régler auprès du caissier.")}</p>}
      {step === "confirm" && (
        <div className="grid grid-cols-2 gap-4 pt-4">
          <button
            type="button"
            disabled={isAnswered}
            onClick={onReportError}
            className={cn(ds.button.base, ds.button.secondary, "focus-halo min-h-20 px-4 text-2xl")}
          >
            {tr("Il y a une erreur")}
          </button>
          <button
            type="button"
            disabled={isAnswered}
            onClick={onConfirm}
            className={cn(ds.button.base, ds.button.action, "focus-halo min-h-20 px-4 text-2xl font-bold")}
          >
            <Check aria-hidden className="size-8 shrink-0" />
            {tr("Je confirme")}
          </button>
        </div>
      )}
    </footer>
  );
}
