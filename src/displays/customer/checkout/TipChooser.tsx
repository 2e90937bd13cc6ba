/*
 * Offers a row of tip amounts under a wide button for declining, and reports both through the same
 * callback. It remembers nothing: the parent has to set disabled to stop a second answer.
 */
import { currencySymbol, tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

interface TipChooserProps {
  /**
   * Each amount is also a React key, so the values must differ. They are printed as they are
   * before the currency symbol: 3 reads "3 €".
   */
  options: readonly number[];
  disabled: boolean;
  /**
   * Declining calls this with 0, so a refusal is an answer too and differs from no answer yet.
   */
  onChoose: (amount: number) => void;
}

export const TipChooser = ({ options, disabled, onChoose }: TipChooserProps) => (
  <section className="display-panel-in flex min-h-0 flex-1 flex-col items-center overflow-y-auto px-8 py-6">
    <h1 className="mt-auto text-center font-display text-5xl leading-tight font-bold text-balance">
      {tr("Un pourboire pour l'équipe ?")}
    </h1>
    <p className="mt-3 text-2xl text-muted">{tr("Entièrement facultatif")}</p>
    <div className="mt-10 mb-auto grid w-full max-w-3xl grid-cols-3 gap-4">
      <button
        type="button"
        disabled={disabled}
        onClick={() => onChoose(0)}
        className={cn(ds.button.base, ds.button.secondary, "focus-halo col-span-3 min-h-20 text-3xl")}
      >
        {tr("Non merci")}
      </button>
      {options.map((amount) => (
        <button
          key={amount}
          type="button"
          disabled={disabled}
          onClick={() => onChoose(amount)}
          className={cn(
            ds.button.base,
            "focus-halo min-h-32 border-2 border-action-text/40 bg-action/10 text-5xl font-bold tabular-nums active:bg-action/25",
          )}
        >
          {`${amount} ${currencySymbol()}`}
        </button>
      ))}
    </div>
  </section>
);
