/*
 * Lets the user pick after how many months a balance expires, or that it doesn't. Null stands for
 * no expiry throughout and becomes the key "never" for the chips, which work with strings.
 */
import { customerTranslate } from "@/customers/i18n";
import { ChoiceChips } from "./ChoiceChips";

/**
 * The choices offered by default, in months, null first.
 */
const USUAL: ReadonlyArray<number | null> = [null, 6, 12, 24];

/**
 * Whole years read as years: 24 gives "2 ans", 18 stays "18 mois". 12 has its own case for the
 * singular.
 */
export function describeExpiry(months: number | null): string {
  if (months === null) return customerTranslate("Jamais");
  if (months === 12) return customerTranslate("1 an");

  return months % 12 === 0
    ? customerTranslate("{{p0}} ans", { p0: months / 12 })
    : customerTranslate("{{p0}} mois", { p0: months });
}

/**
 * Must stay in step with onSelect below, which turns "never" back into null and other keys into
 * numbers.
 */
const keyOf = (months: number | null) => (months === null ? "never" : String(months));

/** After how long without a visit a balance is lost. */
export function ExpiryPicker({
  months,
  onChange,
}: {
  months: number | null;
  onChange: (months: number | null) => void;
}) {
  // A value outside the usual ones, such as 18, is added as a last chip; without it no chip would
  // appear selected.
  const offered = USUAL.includes(months) ? USUAL : [...USUAL, months];

  return (
    <div className="flex flex-col gap-3">
      <p>{customerTranslate("Les avantages expirent :")}</p>
      <ChoiceChips
        label={customerTranslate("Expiration des avantages")}
        choices={offered.map((choice) => ({ key: keyOf(choice), label: describeExpiry(choice) }))}
        selected={keyOf(months)}
        onSelect={(key) => onChange(key === "never" ? null : Number(key))}
      />
      {months !== null && (
        <p className="text-sm text-muted">
          {customerTranslate("Un client qui ne revient pas pendant {{p0}} perd son solde.", {
            p0: describeExpiry(months),
          })}
        </p>
      )}
    </div>
  );
}
