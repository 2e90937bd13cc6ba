/*
 * Draws the address part of a customer form over a draft that the caller holds: no typed text is
 * kept here, and each edit goes up through onChange as a partial change. The first line also
 * serves as the query for useAddressSuggestions. While the list is open and has entries it stands
 * in place of the other three fields, and a pick fills the draft and brings them back.
 */
import { MapPin } from "lucide-react";
import { useState } from "react";
import { cn, ds } from "@/ui/kit";
import { type AddressSuggestion, useSuggestAddress } from "../client/customerApiClient";
import { customerTranslate } from "../i18n";
import type { CustomerDraft } from "./customerDraft";
import { list, listButton } from "./pickerStyles";
import { isNextField, useAddressSuggestions } from "./useAddressSuggestions";

type Address = Pick<CustomerDraft, "addressLine1" | "addressLine2" | "postalCode" | "city">;

export interface AddressFieldsProps {
  draft: Address;
  onChange: (changes: Partial<Address>) => void;
  inputClassName: string;
}

export function AddressFields({ draft, onChange, inputClassName }: AddressFieldsProps) {
  const { suggestions, clearSuggestions } = useAddressSuggestions(draft.addressLine1, useSuggestAddress());
  // Kept apart from the suggestions: a picked address is a new query itself, and its answers stay
  // hidden until the field is typed in or focused again.
  const [isOpen, setIsOpen] = useState(false);

  const pick = ({ label, street, postalCode, city }: AddressSuggestion) => {
    // One call carries the whole pick. A part that the suggestion lacks is left out rather than
    // blanked: with an empty street, the label "3 rue Haute, Lyon" and the city "Lyon", those two
    // are written and a postal code typed before stays.
    onChange({ addressLine1: street || label, ...(postalCode ? { postalCode } : {}), ...(city ? { city } : {}) });
    setIsOpen(false);
    clearSuggestions();
  };

  // The name picks both the value shown and the key of the change, so the caller has to merge what
  // it gets into the draft.
  const field = (name: keyof Address, placeholder: string) => ({
    type: "text",
    value: draft[name],
    onChange: (event: { target: { value: string } }) => onChange({ [name]: event.target.value }),
    placeholder,
    "aria-label": placeholder,
    autoComplete: "off",
    className: inputClassName,
  });
  const address = field("addressLine1", customerTranslate("Adresse (numero et rue)"));

  return (
    // A suggestion leads to the next field, which comes where it was.
    <div data-taps="choose" className="contents">
      <input
        {...address}
        onChange={(event) => {
          // This handler replaces the one spread in just above, so the draft changes only because
          // that one is called here.
          address.onChange(event);
          setIsOpen(true);
        }}
        onFocus={() => setIsOpen(true)}
        onBlur={(event) => suggestions.length === 0 && isNextField(event) && setIsOpen(false)}
      />
      {isOpen && suggestions.length > 0 ? (
        <ul className={cn(list, "max-h-56")}>
          {suggestions.map((suggestion) => (
            <li key={suggestion.label}>
              <button type="button" onClick={() => pick(suggestion)} className={listButton}>
                <MapPin aria-hidden size={16} className="shrink-0 text-muted" />
                <span className="min-w-0">{suggestion.label}</span>
              </button>
            </li>
          ))}
          <li>
            <button
              type="button"
              onClick={() => setIsOpen(false)}
              className={cn(ds.focusRing, listButton, "justify-center text-sm font-semibold text-muted")}
            >
              {customerTranslate("Fermer les suggestions")}
            </button>
          </li>
        </ul>
      ) : (
        <>
          <input {...field("addressLine2", customerTranslate("Complement (optionnel)"))} />
          <div className="grid grid-cols-2 gap-2">
            <input inputMode="numeric" {...field("postalCode", customerTranslate("Code postal"))} />
            <input {...field("city", customerTranslate("Ville"))} />
          </div>
        </>
      )}
    </div>
  );
}
