/*
 * Lets somebody look for a customer by typing, and pick one or start a new one. The text belongs
 * to the caller, while useCustomerSearch holds the results, the error and the progress for it. A
 * search starts when the typing pauses, or at once with Enter. The way to a new customer shows
 * while the field is empty, and again when a search has ended without finding anybody.
 */
import { LoaderCircle, MapPin, Plus, X } from "lucide-react";
import { useOpeningFocus } from "@/ui/dialogs";
import { cn, ds, SearchInput } from "@/ui/kit";
import { customerTranslate } from "../i18n";
import { type Customer, formatCustomerAddressLine } from "../records";
import { dashedButton, list, listButton, ownDirection, type PickerSize } from "./pickerStyles";
import { useCustomerSearch } from "./useCustomerSearch";

export interface CustomerSearchProps {
  /**
   * Kept by the caller, so it is still there when somebody comes back from the form for a new
   * customer.
   */
  text: string;
  onTextChange: (text: string) => void;
  onPick: (customer: Customer) => void;
  /** Starts a new customer of that name or number. */
  onCreate: (typed: string) => void;
  /** Missing where the search is all that a dialog holds: that has a cross of its own. */
  onClose?: (() => void) | undefined;
  size: PickerSize;
}

export function CustomerSearch({ text, onTextChange, onPick, onCreate, onClose, size }: CustomerSearchProps) {
  const field = useOpeningFocus();
  // The hook trims the text itself and waits 300 ms after the last change. Results found before
  // stay in the list while the next search runs, so it does not flicker empty between two words.
  const { results, isSearching, hasSearched, error, searchNow, clear } = useCustomerSearch(text);
  const isCompact = size === "compact";
  // A search that failed says nothing: the customer made after it would be there twice.
  const foundNobody = text !== "" && hasSearched && !isSearching && !error && results.length === 0;

  return (
    <div className={cn("flex flex-col", isCompact ? "gap-2" : "gap-3")}>
      <div className="flex items-center gap-1">
        <SearchInput
          ref={field}
          value={text}
          onChange={(typed) => {
            // The hook starts no search for blank text, so the old results would stay without
            // this. It looks at the typed value because the text prop is still the one before.
            // Clearing also outdates a request under way: if that was number 1, the counter goes
            // to 2 and its answer is dropped.
            if (!typed.trim()) clear();
            // Passed on untrimmed: otherwise the space after "Jean" would vanish before "Dupont"
            // could follow.
            onTextChange(typed);
          }}
          onKeyDown={(event) => {
            if (event.key !== "Enter") return;
            // Keeps Enter from submitting a form that may lie around the field.
            event.preventDefault();
            // Cancels the waiting timer first, so the same text is not searched a second time when
            // the pause ends. A failure comes back as the error state and not as a rejection, so
            // nothing has to be awaited here.
            void searchNow();
          }}
          placeholder={customerTranslate("Nom ou telephone...")}
          autoComplete="off"
          enterKeyHint="search"
          iconSize={18}
          containerClassName="min-w-0 flex-1"
          className={cn("ps-10", ownDirection, isCompact ? "h-11" : "h-12 text-base")}
        />
        {onClose && (
          <button
            type="button"
            aria-label={customerTranslate("Fermer")}
            title={customerTranslate("Fermer")}
            onClick={onClose}
            className={ds.iconButton}
          >
            <X aria-hidden size={20} />
          </button>
        )}
      </div>

      {results.length > 0 && (
        <ul className={cn(list, isCompact ? "max-h-44" : "max-h-72")}>
          {results.map((customer) => (
            <li key={customer.id}>
              <CustomerRow customer={customer} onPick={onPick} />
            </li>
          ))}
        </ul>
      )}
      {foundNobody && (
        <button type="button" onClick={() => onCreate(text)} className={dashedButton}>
          <Plus aria-hidden size={18} className="shrink-0" />
          <span className="min-w-0 break-words">{`${customerTranslate("Creer")} "${text}"`}</span>
        </button>
      )}
      {text === "" && (
        <button type="button" onClick={() => onCreate("")} className={dashedButton}>
          <Plus aria-hidden size={18} className="shrink-0" />
          {customerTranslate("Nouveau client")}
        </button>
      )}
      {/* Below the list, in a place of its own: nothing moves under the finger at each letter. */}
      {text.trim() !== "" && !error && (
        <p role="status" className="flex h-6 items-center gap-2 text-sm text-muted">
          {isSearching && (
            <>
              <LoaderCircle aria-hidden size={16} className="animate-spin" />
              {customerTranslate("Recherche…")}
            </>
          )}
        </p>
      )}
      {error && (
        <p role="alert" className="text-sm font-medium text-error">
          {error}
        </p>
      )}
    </div>
  );
}

function CustomerRow({ customer, onPick }: { customer: Customer; onPick: (customer: Customer) => void }) {
  // Null when street, postal code and city are all missing, which leaves the line out below. With
  // only a city it is "Lyon", without a stray comma. The second address line is not part of it.
  const address = formatCustomerAddressLine(customer);

  return (
    <button type="button" onClick={() => onPick(customer)} className={listButton}>
      <span className="min-w-0 flex-1">
        <span className="block truncate font-semibold text-main">{customer.name}</span>
        {customer.phone && (
          <span dir="ltr" className="block text-sm text-muted tabular-nums rtl:text-end">
            {customer.phone}
          </span>
        )}
        {address && (
          <span className="flex items-center gap-1 text-sm text-muted">
            <MapPin aria-hidden size={14} className="shrink-0" />
            <span className="truncate">{address}</span>
          </span>
        )}
      </span>
      <span className="shrink-0 text-sm text-muted tabular-nums">
        {customerTranslate("{{p0}} cmd", { p0: customer.orderCount })}
      </span>
    </button>
  );
}
