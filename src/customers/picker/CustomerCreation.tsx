/*
 * Shows the form for a new customer and sends it to the server. The draft belongs to the caller,
 * so it outlives this form when somebody goes back to the search. The button and the guard for
 * unsaved changes both go through create, which shares one running attempt between them; send does
 * the work of checking, creating, telling the user and handing the customer over.
 */
import { useRef, useState } from "react";
import { failedAnswer } from "@/core/http/failures";
import { useOpeningFocus } from "@/ui/dialogs";
import { cn, ds, POSButton } from "@/ui/kit";
import { useIsShown } from "@/ui/page/useIsShown";
import { unsavedChangesStore, useUnsavedGuard } from "@/ui/unsaved";
import { useCustomerApiClient, useCustomerNotify } from "../client/customerApiClient";
import { DUPLICATE_CUSTOMER_MESSAGE, validateCustomerContact } from "../contact";
import { createCustomer, type NewCustomer } from "../customerService";
import { customerTranslate } from "../i18n";
import type { Customer } from "../records";
import { refusalText } from "../refusalText";
import { AddressFields } from "./AddressFields";
import { type CustomerDraft, EMPTY_CUSTOMER_DRAFT } from "./customerDraft";
import { ownDirection, type PickerSize } from "./pickerStyles";

export interface CustomerCreationProps {
  draft: CustomerDraft;
  /**
   * Gets only the fields that changed; the caller merges them into its latest draft.
   */
  onChange: (changes: Partial<CustomerDraft>) => void;
  onCreated: (customer: Customer) => void;
  onBack: () => void;
  size: PickerSize;
}

/**
 * Name and consent are taken out first, because trim is called on all that remains: a draft field
 * that is not text has to be taken out here too. Blank optional fields are not sent at all. A name
 * " Ana ", a phone "06 " and an empty email become the name "Ana", the phone "06" and the consent,
 * without an email.
 */
function bodyOf({ name, consentGiven, ...optional }: CustomerDraft): NewCustomer {
  const filled = Object.entries(optional).flatMap(([field, text]) => (text.trim() ? [[field, text.trim()]] : []));
  return { name: name.trim(), ...Object.fromEntries(filled), consentGiven };
}

export function CustomerCreation({ draft, onChange, onCreated, onBack, size }: CustomerCreationProps) {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const nameField = useOpeningFocus();
  const [error, setError] = useState<string | null>(null);
  const [isCreating, setIsCreating] = useState(false);
  const isShown = useIsShown();

  // Gives true only once the customer has been created and handed over. A refused field, a failed
  // request or a form that is gone gives false, so callers need not catch a failed request.
  const send = async (): Promise<boolean> => {
    // The button only asks for a name that is not blank, and the guard comes here without the
    // button: phone and email are checked at this point.
    const { name, phone, email } = validateCustomerContact(draft.name, draft.phone, draft.email);
    // One problem is shown at a time, the name before the phone before the email. Null also takes
    // away the message of the attempt before.
    const problem = name ?? phone ?? email ?? null;
    setError(problem);
    if (problem) return false;

    setIsCreating(true);

    try {
      const customer = await createCustomer(client, bodyOf(draft));
      // Told before the look at isShown: the customer exists by now, even if the form has gone.
      notify(customerTranslate("Client {{p0}} cree", { p0: customer.name }), "success");
      // Closed meanwhile, or another customer chosen: the order may be somebody else's by now. Nobody goes on with it.
      if (!isShown.current) return false;

      // The customer is handed over before the pending question is resolved; the other way round,
      // whatever waits for that answer could go on without them.
      onCreated(customer);
      // Whoever was asked about them while they were on their way need not answer any more.
      unsavedChangesStore.getState().resolvePendingConfirmation("save");
      return true;
    } catch (failure) {
      const { status } = failedAnswer(failure);
      // A 409 gets the wording for a duplicate; other failures go through refusalText, with a
      // general sentence to fall back on.
      const message =
        status === 409
          ? customerTranslate(DUPLICATE_CUSTOMER_MESSAGE)
          : refusalText(failure, customerTranslate("Creation client impossible"));

      setError(message);
      notify(message, "error");
      return false;
    } finally {
      // Runs on every way out of the attempt, the early return included, so the button does not
      // stay disabled.
      setIsCreating(false);
    }
  };

  // A ref and not state: it holds the promise at once, while isCreating disables the button only
  // after the next render.
  const sent = useRef<Promise<boolean>>(undefined);

  // Whoever goes on meanwhile waits for the same customer, and makes no second one.
  const create = async (): Promise<boolean> => {
    // The promise is stored before anything is awaited. If the button starts an attempt and the
    // guard calls during it, the second call finds the same promise and gets the same answer.
    // After a success it stays, so a later call gives true without another request.
    const isCreated = await (sent.current ??= send());
    // A refused attempt is forgotten, or the corrected form would get the old false back for ever.
    if (!isCreated) sent.current = undefined;
    return isCreated;
  };

  // The dialog around this form has a button of its own that goes on: with it the customer would be gone.
  useUnsavedGuard(
    draft.name.trim() !== "",
    create,
    // The dialog may stay, as for an address that is missing.
    () => onChange(EMPTY_CUSTOMER_DRAFT),
    customerTranslate("Ce client n'est pas encore créé. Que veux-tu faire ?"),
  );

  const input = cn(ds.form.input, ownDirection, size === "default" && "h-12 text-base");
  const field = (name: "name" | "phone" | "email", placeholder: string) => ({
    value: draft[name],
    onChange: (event: { target: { value: string } }) => onChange({ [name]: event.target.value }),
    placeholder,
    "aria-label": placeholder,
    autoComplete: "off",
    className: input,
  });

  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-semibold text-main">{customerTranslate("Nouveau client")}</h3>
        <button
          type="button"
          onClick={onBack}
          className={cn(ds.button.base, ds.button.ghost, ds.focusRing, "h-11 px-3")}
        >
          {customerTranslate("Retour")}
        </button>
      </div>
      <input ref={nameField} type="text" {...field("name", customerTranslate("Nom *"))} />
      <div className="grid grid-cols-1 gap-2 sm:grid-cols-2">
        <input type="tel" {...field("phone", customerTranslate("Telephone"))} />
        <input type="email" {...field("email", customerTranslate("Email"))} />
      </div>
      <AddressFields draft={draft} onChange={onChange} inputClassName={input} />
      <label className="flex min-h-11 items-center gap-3 text-sm text-muted">
        <input
          type="checkbox"
          checked={draft.consentGiven}
          onChange={(event) => onChange({ consentGiven: event.target.checked })}
          className="size-5 shrink-0"
        />
        {customerTranslate("Consentement marketing/fidelite facultatif. Non requis pour rattacher la commande.")}
      </label>
      {error && (
        <p role="alert" className="text-sm font-medium text-error">
          {error}
        </p>
      )}
      <POSButton variant="action" disabled={!draft.name.trim() || isCreating} onClick={() => void create()}>
        {isCreating ? customerTranslate("Creation…") : customerTranslate("Creer le client")}
      </POSButton>
    </div>
  );
}
