import { readDecimal } from "@/core/lib/money";
import { currencySymbol, tr } from "@/i18n";
import { useOpeningFocus } from "@/ui/dialogs";
import { cn, ds, SegmentButton, SegmentedControl } from "@/ui/kit";
import type { DiscountEntry, DiscountType } from "./discountEntry";

export interface DiscountEntryFieldsProps {
  entry: DiscountEntry;
  onChange: (entry: DiscountEntry) => void;
  types: readonly DiscountType[];
  presets: readonly number[];
  /** The amount is for each unit, not for the whole. */
  isPerItem?: boolean;
  percentPlaceholder?: string;
  focusOnOpening?: boolean;
}

function typeLabel(type: DiscountType, isPerItem: boolean): string {
  if (type === "percent") return "%";
  if (type === "free") return tr("Offert");
  return isPerItem ? tr("{{p0}} par article", { p0: currencySymbol() }) : currencySymbol();
}

/** What every discount is made of: its kind, and how much. */
export function DiscountEntryFields({
  entry,
  onChange,
  types,
  presets,
  isPerItem = false,
  percentPlaceholder = "20",
  focusOnOpening = false,
}: DiscountEntryFieldsProps) {
  const field = useOpeningFocus(focusOnOpening);
  const { type, text } = entry;
  const value = readDecimal(text);

  return (
    <div className="flex flex-col gap-3">
      {types.length > 0 && (
        <SegmentedControl role="group" aria-label={tr("Type de remise")}>
          {types.map((offered) => (
            <SegmentButton
              key={offered}
              active={offered === type}
              onClick={() => onChange({ type: offered, text })}
              className="h-12 flex-1 px-3 text-base"
            >
              {typeLabel(offered, isPerItem)}
            </SegmentButton>
          ))}
        </SegmentedControl>
      )}
      {type === "percent" && types.length > 0 && (
        <div className="grid auto-cols-fr grid-flow-col gap-2">
          {presets.map((preset) => (
            <button
              key={preset}
              type="button"
              aria-pressed={preset === value}
              onClick={() => onChange({ type, text: String(preset) })}
              className={cn(
                ds.button.base,
                ds.focusRing,
                "h-13 text-lg tabular-nums",
                preset === value ? ds.button.action : ds.button.secondary,
              )}
            >
              {`${preset} %`}
            </button>
          ))}
        </div>
      )}
      {type !== "free" && types.length > 0 && (
        <div className="relative">
          <input
            ref={field}
            type="text"
            inputMode="decimal"
            autoComplete="off"
            aria-label={tr("Valeur de la remise")}
            placeholder={type === "percent" ? percentPlaceholder : "5.00"}
            value={text}
            onChange={(event) => onChange({ type, text: event.target.value })}
            className={cn(ds.form.input, "h-14 pe-14 text-xl font-semibold tabular-nums")}
          />
          <span
            aria-hidden
            className="pointer-events-none absolute inset-y-0 end-0 flex w-14 items-center justify-center text-lg text-muted"
          >
            {type === "percent" ? "%" : currencySymbol()}
          </span>
        </div>
      )}
    </div>
  );
}
