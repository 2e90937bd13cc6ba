/*
 * Shows one supplier in a side panel for editing, or an empty form for a new one. The inputs write
 * into a form of plain strings, which is compared with the strings first loaded to tell whether
 * anything is unsaved. On saving, `useGuardedSave` runs the write: the form is trimmed and
 * checked, sent as an update or a creation, and the result goes to `onSaved`.
 */
import { useId, useState } from "react";
import { Field } from "@/back_office/shared/Field";
import { SidePanel } from "@/back_office/shared/SidePanel";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { withStart } from "@/core/lib/edits";
import { isValidCustomerEmail } from "@/core/lib/emailAddress";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { ds, POSButton } from "@/ui/kit";
import { refusal, RefusedEntry } from "@/ui/settings";
import { createSupplier, type Supplier, type SupplierFields, updateSupplier } from "./suppliers";

interface SupplierPanelProps {
  /** None for a new one. */
  supplier: Supplier | undefined;
  onSaved: (supplier: Supplier) => void;
  onClose: () => void;
}

/**
 * Strings throughout, because controlled inputs need one: an absent value is held as "" here and
 * becomes `null` again in `typed`.
 */
type Form = Record<keyof SupplierFields, string>;

const supplierForm = (supplier: Supplier | undefined): Form => ({
  name: supplier?.name ?? "",
  contactName: supplier?.contactName ?? "",
  email: supplier?.email ?? "",
  phone: supplier?.phone ?? "",
  notes: supplier?.notes ?? "",
});

/**
 * Text of blanks alone becomes `null`, so "  " clears a phone number. The name stays a string,
 * possibly empty, for the save to refuse.
 */
const typed = ({ name, ...others }: Form): SupplierFields => {
  const orNull = (text: string) => text.trim() || null;

  return {
    name: name.trim(),
    contactName: orNull(others.contactName),
    email: orNull(others.email),
    phone: orNull(others.phone),
    notes: orNull(others.notes),
  };
};

/** The editor of one supplier. */
export function SupplierPanel({ supplier, onSaved, onClose }: SupplierPanelProps) {
  // Taken once, on the first render. A different `supplier` passed later does not refill the form;
  // that takes a newly mounted panel.
  const [loaded] = useState(() => supplierForm(supplier));
  const [form, setForm] = useState(loaded);
  const id = useId();
  // Compares the raw text: a letter typed and deleted again leaves nothing unsaved, while an added
  // space counts as a change.
  const changed = (Object.keys(form) as Array<keyof Form>).filter((field) => form[field] !== loaded[field]);

  const { isSaving, save } = useGuardedSave({
    isDirty: changed.length > 0,
    write: async () => {
      const fields = typed(form);
      // Thrown before anything is sent, so the write fails as a whole and `onFailed` receives the
      // refusal.
      if (fields.name === "") throw new RefusedEntry(tr("Nom du fournisseur requis"));
      // An address is checked only if it was edited. One stored long ago in a form that would now
      // be refused does not stop somebody from correcting the phone number. An empty address is
      // allowed.
      if (changed.includes("email") && fields.email && !isValidCustomerEmail(fields.email))
        throw new RefusedEntry(tr("Adresse email invalide"));

      // The starting values go through `typed` as well, so both sides have the same shape: an
      // untouched empty field is `null` in both and does not look edited. `onSaved` runs only once
      // the server has answered; if the request fails, neither it nor the toast is reached.
      onSaved(
        supplier
          ? await updateSupplier(supplier.id, supplier, withStart(fields, typed(loaded)))
          : await createSupplier(fields),
      );
      toast(supplier ? tr("Fournisseur mis a jour") : tr("Fournisseur cree"), "success");
    },
    onFailed: refusal("SuppliersTab:save", tr("Erreur lors de l'enregistrement")),
  });

  // The type leaves out `notes`, which has a textarea of its own below.
  const inputs: ReadonlyArray<
    readonly [field: Exclude<keyof Form, "notes">, label: string, placeholder: string, type: string]
  > = [
    ["name", tr("Nom"), tr("Ex : Grossiste du Sud, Primeurs des Halles"), "text"],
    ["contactName", tr("Contact"), tr("Nom du contact"), "text"],
    ["email", tr("Email"), "commandes@fournisseur.example", "email"],
    ["phone", tr("Telephone"), "04 00 00 00 00", "tel"],
  ];
  const action = supplier ? tr("Enregistrer") : tr("Creer");

  return (
    <SidePanel
      title={supplier ? tr("Modifier le fournisseur") : tr("Nouveau fournisseur")}
      onClose={onClose}
      footer={
        <POSButton disabled={isSaving || form.name.trim() === ""} onClick={() => void save()} className="w-full">
          {isSaving ? tr("Enregistrement...") : action}
        </POSButton>
      }
    >
      <div className="flex flex-col gap-4">
        {inputs.map(([field, label, placeholder, type]) => (
          <Field key={field} label={label} htmlFor={`${id}-${field}`}>
            <input
              id={`${id}-${field}`}
              autoFocus={!supplier && field === "name"}
              type={type}
              value={form[field]}
              placeholder={placeholder}
              maxLength={field === "phone" ? 50 : 200}
              autoComplete="off"
              onChange={(event) => setForm({ ...form, [field]: event.target.value })}
              className={ds.form.input}
            />
          </Field>
        ))}
        <Field label={tr("Notes")} htmlFor={`${id}-notes`}>
          <textarea
            id={`${id}-notes`}
            rows={4}
            value={form.notes}
            maxLength={2000}
            placeholder={tr("Delai de livraison, conditions...")}
            onChange={(event) => setForm({ ...form, notes: event.target.value })}
            className={`${ds.textarea} w-full`}
          />
        </Field>
      </div>
    </SidePanel>
  );
}
