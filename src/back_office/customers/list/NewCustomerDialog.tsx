/*
 * Shows a dialog that creates a customer from a name, optional phone and email, and a consent box.
 * Submitting the form runs create, which trims and checks the draft, sends it, then tells the
 * parent through onCreated; a refusal leaves the dialog open with the draft intact. Closing goes
 * through the unsaved-changes guard, which is also handed create, so saving from there follows the
 * same checks as the button.
 */
import { type SubmitEvent, useId, useState } from "react";
import { failedAnswer } from "@/core/http/failures";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import {
  type ContactErrors,
  DUPLICATE_CUSTOMER_MESSAGE,
  hasContactErrors,
  validateCustomerContact,
} from "@/customers/contact";
import { createCustomer } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import { refusalText } from "@/customers/refusalText";
import { DialogBody, DialogFrame, DialogHeader, useOpeningFocus } from "@/ui/dialogs";
import { ds, POSButton } from "@/ui/kit";
import { guardedNavigate, stillSaving, useUnsavedGuard } from "@/ui/unsaved";

interface NewCustomerDialogProps {
  onClose: () => void;
  onCreated: () => void;
}

export function NewCustomerDialog({ onClose, onCreated }: NewCustomerDialogProps) {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const id = useId();
  const nameField = useOpeningFocus();
  // One object holds the whole draft, so a change to one field has to spread the others back in.
  const [draft, setDraft] = useState({ name: "", phone: "", email: "", consentGiven: false });
  const [errors, setErrors] = useState<ContactErrors>({});
  const [isCreating, setCreating] = useState(false);

  // Resolves to true once the customer is created and to false when a check or the request fails,
  // so the guard can tell whether the draft was saved.
  const create = async (): Promise<boolean> => {
    const [name, phone, email] = [draft.name.trim(), draft.phone.trim(), draft.email.trim()];
    const problems = validateCustomerContact(name, phone, email);
    setErrors(problems);
    // Errors are set before this test, so a valid draft also clears the messages of the previous
    // attempt. The isCreating part turns away a second call while a request is running.
    if (hasContactErrors(problems) || isCreating) return false;

    setCreating(true);

    try {
      // An empty phone or email is left out of the request instead of being sent as an empty
      // string; a phone of three spaces is trimmed to "" and so is left out too.
      await createCustomer(client, {
        name,
        ...(phone ? { phone } : {}),
        ...(email ? { email } : {}),
        consentGiven: draft.consentGiven,
      });
      notify(customerTranslate("Client cree"), "success");
      onCreated();
      return true;
    } catch (failure) {
      // A 409 answer is shown under the phone field and replaces the other field errors; other
      // failures become a notification.
      if (failedAnswer(failure).status === 409) setErrors({ phone: customerTranslate(DUPLICATE_CUSTOMER_MESSAGE) });
      else notify(refusalText(failure, customerTranslate("Erreur lors de la creation")), "error");
      // Unlocked on failure alone: after a success the button stays disabled, so the same draft
      // can't be sent twice while the parent closes the dialog.
      setCreating(false);
      return false;
    }
  };

  // Typed text in one of the three fields marks the draft as unsaved; a ticked consent box alone
  // does not. During a request the guard gets stillSaving in place of create, so leaving can't
  // start a second creation.
  useUnsavedGuard([draft.name, draft.phone, draft.email].some(Boolean), isCreating ? stillSaving : create);
  const close = () => guardedNavigate(onClose);

  // A plain function called during render, not a component: a component defined here would be a
  // new type on each render, and React would remount the input and lose the focus while typing.
  const field = (name: "name" | "phone" | "email", type: string, placeholder: string) => (
    <div>
      <input
        ref={name === "name" ? nameField : undefined}
        type={type}
        value={draft[name]}
        placeholder={placeholder}
        aria-label={placeholder}
        aria-invalid={Boolean(errors[name])}
        aria-describedby={`${id}-${name}`}
        autoComplete="off"
        onChange={({ target }) => setDraft({ ...draft, [name]: target.value })}
        className={ds.form.input}
      />
      {errors[name] && (
        <p id={`${id}-${name}`} role="alert" className="mt-1 text-sm text-error">
          {errors[name]}
        </p>
      )}
    </div>
  );
  const title = customerTranslate("Nouveau client");

  return (
    <DialogFrame label={title} maxWidth="max-w-md" onDismiss={close}>
      <DialogHeader onClose={close} isBusy={isCreating}>
        {title}
      </DialogHeader>
      <DialogBody>
        <form
          onSubmit={(event: SubmitEvent) => {
            // Without this the browser would submit the form itself and reload the page.
            event.preventDefault();
            void create();
          }}
          className="flex flex-col gap-3"
        >
          {field("name", "text", customerTranslate("Nom *"))}
          {field("phone", "tel", customerTranslate("Telephone"))}
          {field("email", "email", customerTranslate("Email"))}
          <div className="my-1">
            <label className="flex min-h-11 items-center gap-3 font-semibold">
              <input
                type="checkbox"
                checked={draft.consentGiven}
                onChange={({ target }) => setDraft({ ...draft, consentGiven: target.checked })}
                className="size-5 shrink-0"
              />
              {customerTranslate("Consentement RGPD")}
            </label>
            <p className="ps-8 text-sm text-muted">
              {customerTranslate(
                "Le client autorise la conservation de ses donnees personnelles (nom, telephone, email) a des fins de gestion de la relation client.",
              )}
            </p>
          </div>
          <POSButton type="submit" variant="action" disabled={!draft.name.trim() || isCreating}>
            {isCreating ? customerTranslate("Creation...") : customerTranslate("Creer")}
          </POSButton>
        </form>
      </DialogBody>
    </DialogFrame>
  );
}
