/*
 * Edits one customer's details and sends them to the server. The form starts as a copy of the
 * customer; both the starting and the current form are turned into payloads, and comparing those
 * decides whether there is unsaved work. Saving validates the contact fields, passes the edit
 * through overColleagues together with a way to read the customer again, then gives the stored
 * customer to onSaved. The submit button and the unsaved guard share the same save, whose boolean
 * tells the guard whether it worked.
 */
import { type SubmitEvent, useId, useState } from "react";
import { failedAnswer } from "@/core/http/failures";
import { overColleagues } from "@/core/http/overColleagues";
import { withStart } from "@/core/lib/edits";
import { isSameJson } from "@/core/lib/json";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import {
  type ContactErrors,
  DUPLICATE_CUSTOMER_MESSAGE,
  hasContactErrors,
  validateCustomerContact,
} from "@/customers/contact";
import { getCustomer, updateCustomer } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { Customer } from "@/customers/records";
import { refusalText } from "@/customers/refusalText";
import { DateField } from "@/ui/date";
import { cn, ds, Panel, POSButton } from "@/ui/kit";
import { stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import { Field } from "../../shared/Field";
import { AllergenField } from "./AllergenField";
import { type CustomerForm, customerPayload, toCustomerForm } from "./customerForm";

interface CustomerEditFormProps {
  customer: Customer;
  onSaved: (customer: Customer) => void;
  onCancel: () => void;
}

export function CustomerEditForm({ customer, onSaved, onCancel }: CustomerEditFormProps) {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const id = useId();
  // Kept in state so that it stays the form as first opened, even if the customer prop changes
  // later. It is the base against which changes are measured.
  const [before] = useState(() => toCustomerForm(customer));
  const [form, setForm] = useState(before);
  const [errors, setErrors] = useState<ContactErrors>({});
  const [isSaving, setSaving] = useState(false);
  // Both go through customerPayload, so a difference that does not reach the payload does not
  // count as a change.
  const [payload, start] = [customerPayload(form), customerPayload(before)];
  // Builds on the current state instead of the rendered form, so two changes made before the next
  // render do not overwrite each other.
  const change = (changes: Partial<CustomerForm>) => setForm((current) => ({ ...current, ...changes }));

  const save = async (): Promise<boolean> => {
    const problems = validateCustomerContact(form.name, form.phone, form.email);
    // Set even when there are no problems, which clears the messages of an earlier attempt.
    setErrors(problems);
    if (hasContactErrors(problems) || isSaving) return false;

    setSaving(true);

    try {
      // The edit carries its starting values, and the callback reads the customer afresh in the
      // same payload shape, so the two can be compared field by field. This has to finish before
      // updateCustomer is called, as its result is what gets sent.
      const saved = await updateCustomer(
        client,
        customer.id,
        await overColleagues(withStart(payload, start), async () =>
          customerPayload(toCustomerForm(await getCustomer(client, customer.id))),
        ),
      );

      notify(customerTranslate("Client mis a jour"), "success");
      onSaved(saved);
      return true;
    } catch (failure) {
      // A 409 is shown at the phone field as a duplicate customer; other failures become a
      // notification. Either way the typed values stay in the form.
      if (failedAnswer(failure).status === 409) setErrors({ phone: customerTranslate(DUPLICATE_CUSTOMER_MESSAGE) });
      else notify(refusalText(failure, customerTranslate("Erreur mise a jour")), "error");
      // Reset only after a failure. After a success the form stays locked, so the parent has to
      // close or replace it in onSaved.
      setSaving(false);
      return false;
    }
  };

  // While a request is running the guard gets stillSaving in place of save, so leaving does not
  // start a second one.
  useUnsavedGuard(!isSameJson(payload, start), isSaving ? stillSaving : save, onCancel);

  // Draws the plain text inputs, which is why allergens and birthDate are excluded: they have
  // their own controls. The name links the label, the value and the error, and a field without an
  // error passes false. The label doubles as placeholder unless another is given.
  const field = (
    name: Exclude<keyof CustomerForm, "allergens" | "birthDate">,
    label: string,
    { type = "text", placeholder = label }: { type?: string; placeholder?: string } = {},
  ) => (
    <Field label={label} htmlFor={`${id}-${name}`} error={errors[name as keyof ContactErrors] ?? false}>
      <input
        id={`${id}-${name}`}
        type={type}
        autoComplete="off"
        value={form[name]}
        placeholder={placeholder}
        disabled={isSaving}
        onChange={({ target }) => change({ [name]: target.value })}
        className={ds.form.input}
      />
    </Field>
  );
  const birth = customerTranslate("Date de naissance");
  const notes = customerTranslate("Notes");

  return (
    <Panel as="section" padding="lg">
      <form
        onSubmit={(event: SubmitEvent) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault();
          void save();
        }}
        className="flex flex-col gap-4"
      >
        <h2 className={ds.text.dialogTitle}>{customerTranslate("Modifier")}</h2>
        <div className="grid gap-4 sm:grid-cols-2">
          {field("name", customerTranslate("Nom"))}
          {field("phone", customerTranslate("Telephone"), { type: "tel" })}
          {field("email", customerTranslate("Email"), { type: "email" })}
          <Field label={birth}>
            <DateField
              value={form.birthDate}
              onChange={(birthDate) => change({ birthDate })}
              label={birth}
              yearSelect
            />
          </Field>
          {field("postalCode", customerTranslate("Code postal"))}
          {field("city", customerTranslate("Ville"))}
          {field("addressLine1", customerTranslate("Numero et rue"))}
          {field("addressLine2", customerTranslate("Complement"), {
            placeholder: customerTranslate("Batiment, etage..."),
          })}
        </div>
        <Field label={notes} htmlFor={`${id}-notes`}>
          <textarea
            id={`${id}-notes`}
            rows={3}
            value={form.notes}
            placeholder={notes}
            disabled={isSaving}
            onChange={({ target }) => change({ notes: target.value })}
            className={cn(ds.textarea, "w-full")}
          />
        </Field>
        <AllergenField value={form.allergens} onChange={(allergens) => change({ allergens })} />
        <div className={ds.dialogActions}>
          <POSButton variant="secondary" disabled={isSaving} onClick={onCancel}>
            {customerTranslate("Annuler")}
          </POSButton>
          <POSButton type="submit" variant="action" disabled={!form.name.trim() || isSaving}>
            {isSaving ? customerTranslate("Enregistrement...") : customerTranslate("Enregistrer")}
          </POSButton>
        </div>
      </form>
    </Panel>
  );
}
