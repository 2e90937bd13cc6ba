/*
 * Lets the customer type a phone number on large keys, then submit it or decline. The typed digits
 * are the only state; on each render normalizePhoneFr derives the phone from them, and that result
 * decides both the highlighted border and whether the number can be submitted. While disabled is
 * set, digits, corrections and both answers are all blocked.
 */
import { Delete } from "lucide-react";
import { type ReactNode, useState } from "react";
import { formatPhone, normalizePhoneFr } from "@/core/lib/phone";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

interface LoyaltyPhoneKeypadProps {
  disabled: boolean;
  onSubmit: (phone: string) => void;
  onSkip: () => void;
}

/**
 * Limits typing only. Whether a number is acceptable is up to normalizePhoneFr: "0012345678" has
 * ten digits and is still refused.
 */
const PHONE_LENGTH = 10;
/**
 * The 0 is missing because it is drawn separately, between the two correction keys in the last
 * row.
 */
const DIGITS = ["1", "2", "3", "4", "5", "6", "7", "8", "9"];

export function LoyaltyPhoneKeypad({ disabled, onSubmit, onSkip }: LoyaltyPhoneKeypadProps) {
  // Bare digits, as text so that the leading 0 survives; formatPhone adds the spaces for display
  // only.
  const [digits, setDigits] = useState("");
  const phone = normalizePhoneFr(digits);
  // Works from the latest state, so quick presses do not overwrite each other. An eleventh digit
  // is ignored: typing 06123456789 leaves 0612345678.
  const type = (digit: string) => setDigits((typed) => (typed.length < PHONE_LENGTH ? typed + digit : typed));
  // Builds one key of the pad. Content that is not a string needs a label, which then serves as
  // its React key and as the name read aloud, since the icon itself is hidden from screen readers.
  const key = (
    content: ReactNode,
    onPress: () => void,
    options: { label?: string; isOff?: boolean; className?: string } = {},
  ) => (
    <button
      key={typeof content === "string" ? content : options.label}
      type="button"
      aria-label={options.label}
      disabled={disabled || options.isOff}
      onClick={onPress}
      className={cn(
        ds.button.base,
        ds.button.secondary,
        "focus-halo min-h-14 text-4xl shadow-raised active:bg-action/15",
        options.className,
      )}
    >
      {content}
    </button>
  );

  // The submit button hands over the normalized phone, not the typed digits, and tests it once
  // more because it may be empty as far as its type goes. The number and the pad are fixed to
  // left-to-right, so their order holds in right-to-left languages too.
  return (
    <section className="display-panel-in grid min-h-0 flex-1 content-center items-center gap-x-14 gap-y-6 overflow-y-auto px-8 py-5 landscape:grid-cols-2 portrait:mx-auto portrait:w-full portrait:max-w-2xl">
      <div className="text-center landscape:ltr:text-left landscape:rtl:text-right">
        <h1 className="font-display text-5xl leading-tight font-bold text-balance">
          {tr("Vous avez une carte fidélité ?")}
        </h1>
        <p className="mt-3 text-2xl text-muted">{tr("Tapez votre numéro pour cumuler vos points")}</p>
        <output
          dir="ltr"
          className={cn(
            "mt-7 flex h-20 items-center justify-center rounded-lg border-2 bg-surface font-display text-5xl font-bold tabular-nums",
            phone ? "border-action-text" : "border-border",
            !digits && "text-light",
          )}
        >
          {digits ? formatPhone(digits) : "06 __ __ __ __"}
        </output>
      </div>
      <div className="grid gap-3">
        <div
          dir="ltr"
          className="grid grid-cols-3 gap-3 landscape:auto-rows-[minmax(3.5rem,calc(var(--display-height)*0.11))] portrait:auto-rows-[minmax(3.5rem,calc(var(--display-height)*0.08))]"
        >
          {DIGITS.map((digit) => key(digit, () => type(digit)))}
          {key(tr("Effacer"), () => setDigits(""), { isOff: digits === "", className: "text-2xl" })}
          {key("0", () => type("0"))}
          {key(<Delete aria-hidden className="size-9" />, () => setDigits(digits.slice(0, -1)), {
            label: tr("Supprimer le dernier chiffre"),
            isOff: digits === "",
          })}
        </div>
        <div className="grid grid-cols-2 gap-3 pt-1">
          <button
            type="button"
            disabled={disabled}
            onClick={onSkip}
            className={cn(ds.button.base, ds.button.secondary, "focus-halo min-h-18 px-3 text-2xl")}
          >
            {tr("Non merci")}
          </button>
          <button
            type="button"
            disabled={disabled || !phone}
            onClick={() => phone && onSubmit(phone)}
            className={cn(ds.button.base, ds.button.action, "focus-halo min-h-18 px-3 text-2xl font-bold")}
          >
            {tr("Valider")}
          </button>
        </div>
      </div>
    </section>
  );
}
