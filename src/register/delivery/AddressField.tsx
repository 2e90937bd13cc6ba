import { MapPin } from "lucide-react";
import { useId } from "react";
import type { AddressSuggestion } from "@/customers/client/customerApiClient";
import { isNextField } from "@/customers/picker/useAddressSuggestions";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

export interface AddressFieldProps {
  address: string;
  onType: (address: string) => void;
  suggestions: readonly AddressSuggestion[];
  isListOpen: boolean;
  setListOpen: (isOpen: boolean) => void;
  onPick: (suggestion: AddressSuggestion) => void;
  isInvalid: boolean;
}

export function AddressField({
  address,
  onType,
  suggestions,
  isListOpen,
  setListOpen,
  onPick,
  isInvalid,
}: AddressFieldProps) {
  const id = useId();
  const entry =
    "flex min-h-12 w-full items-center gap-3 border-t border-border px-3 text-start first:border-t-0 can-hover:bg-surface-2 active:bg-surface-2 focus-visible:-outline-offset-2";

  return (
    <div>
      <label htmlFor={id} className={cn(ds.form.label, "mb-1.5 block")}>
        {tr("Adresse")}
      </label>
      <input
        id={id}
        type="text"
        autoComplete="off"
        placeholder={tr("Numéro et rue, ville")}
        value={address}
        aria-invalid={isInvalid}
        onFocus={({ currentTarget, relatedTarget }) => {
          // The dialog opens in this field: suggestions would hide the fee and the other fields before anybody types.
          if (currentTarget.closest('[role="dialog"]')?.contains(relatedTarget)) setListOpen(true);
        }}
        onBlur={(event) => suggestions.length === 0 && isNextField(event) && setListOpen(false)}
        onChange={(event) => {
          onType(event.target.value);
          setListOpen(true);
        }}
        className={cn(ds.form.input, "h-12 text-base", isInvalid && "border-error")}
      />
      {isListOpen && suggestions.length > 0 && (
        <div className="mt-2 overflow-hidden rounded-md border border-border">
          {suggestions.map((suggestion) => (
            <button key={suggestion.label} type="button" onClick={() => onPick(suggestion)} className={entry}>
              <MapPin aria-hidden size={18} className="shrink-0 text-muted" />
              {suggestion.label}
            </button>
          ))}
          <button type="button" onClick={() => setListOpen(false)} className={cn(entry, "justify-center text-muted")}>
            {tr("Fermer les suggestions")}
          </button>
        </div>
      )}
    </div>
  );
}
