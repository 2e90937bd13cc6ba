import { useId, useState } from "react";
import { isSameJson } from "@/core/lib/json";
import type { CustomerCatalogCategory } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { CustomerGroup } from "@/customers/records";
import { DialogBody, DialogFrame, DialogHeader, useOpeningFocus } from "@/ui/dialogs";
import { cn, ds, POSButton, SegmentButton, SegmentedControl } from "@/ui/kit";
import type { Loaded } from "@/ui/page/useLoaded";
import { guardedNavigate, stillSaving, useUnsavedGuard } from "@/ui/unsaved";
import { Field } from "../../shared/Field";
import {
  buildCustomerGroupPayload,
  type CustomerGroupForm,
  type CustomerGroupInput,
  NEW_GROUP,
  toGroupForm,
} from "./groupForm";
import { GroupScopePicker } from "./GroupScopePicker";

export interface CustomerGroupEditorDialogProps {
  /** Null: a new one. */
  group: CustomerGroup | null;
  catalogue: Loaded<CustomerCatalogCategory[]>;
  isSaving: boolean;
  /** False: it was refused. */
  onSave: (input: CustomerGroupInput) => Promise<boolean>;
  onClose: () => void;
}

export function CustomerGroupEditorDialog({
  group,
  catalogue,
  isSaving,
  onSave,
  onClose,
}: CustomerGroupEditorDialogProps) {
  const id = useId();
  const nameField = useOpeningFocus();
  const [loaded] = useState<CustomerGroupForm>(() => (group ? toGroupForm(group) : NEW_GROUP));
  const [form, setForm] = useState(loaded);
  const [message, setMessage] = useState<string | null>(null);
  const change = (changes: Partial<CustomerGroupForm>) => setForm((current) => ({ ...current, ...changes }));
  const title = group ? customerTranslate("Modifier le groupe") : customerTranslate("Nouveau groupe client");

  const save = async (): Promise<boolean> => {
    const check = buildCustomerGroupPayload(form);
    setMessage(check.isValid ? null : check.message);
    return check.isValid && onSave(check.input);
  };

  useUnsavedGuard(!isSameJson(form, loaded), isSaving ? stillSaving : save);
  const close = () => guardedNavigate(onClose);

  const scopes = [
    { scope: "ALL", label: customerTranslate("Toute la carte") },
    { scope: "SELECTION", label: customerTranslate("Categories ou produits") },
  ] as const;

  return (
    <DialogFrame label={title} onDismiss={close}>
      <DialogHeader onClose={close} isBusy={isSaving}>
        {title}
      </DialogHeader>
      <DialogBody className="flex flex-col gap-4">
        <div className="grid gap-4 sm:grid-cols-[1fr_8rem]">
          <Field label={customerTranslate("Nom du groupe")} htmlFor={`${id}-name`}>
            <input
              ref={nameField}
              id={`${id}-name`}
              value={form.name}
              maxLength={100}
              autoComplete="off"
              placeholder={customerTranslate("Police, VTC, Pompiers...")}
              onChange={({ target }) => change({ name: target.value })}
              className={ds.form.input}
            />
          </Field>
          <Field label={customerTranslate("Remise (%)")} htmlFor={`${id}-percent`}>
            <input
              id={`${id}-percent`}
              inputMode="decimal"
              autoComplete="off"
              value={form.percent}
              onChange={({ target }) => change({ percent: target.value })}
              className={cn(ds.form.input, "tabular-nums")}
            />
          </Field>
        </div>
        <Field label={customerTranslate("S'applique sur")}>
          <SegmentedControl role="group" aria-label={customerTranslate("S'applique sur")} className="max-w-full">
            {scopes.map(({ scope, label }) => (
              <SegmentButton
                key={scope}
                active={scope === form.scope}
                onClick={() => change({ scope })}
                className="h-11 flex-1 px-3 text-sm"
              >
                {label}
              </SegmentButton>
            ))}
          </SegmentedControl>
        </Field>
        {form.scope === "SELECTION" && <GroupScopePicker selection={form} catalogue={catalogue} onChange={change} />}
        <div>
          <label className="flex min-h-11 items-center gap-3 font-semibold">
            <input
              type="checkbox"
              checked={form.stackable}
              onChange={({ target }) => change({ stackable: target.checked })}
              className="size-5 shrink-0"
            />
            {customerTranslate("Cumulable avec les autres remises")}
          </label>
          <p className="ps-8 text-sm text-muted">
            {customerTranslate("Sinon, pas de remise manuelle, de code promo ni de points fidelite en plus.")}
          </p>
        </div>
        <label className="flex min-h-11 items-center gap-3 font-semibold">
          <input
            type="checkbox"
            checked={form.active}
            onChange={({ target }) => change({ active: target.checked })}
            className="size-5 shrink-0"
          />
          {customerTranslate("Groupe actif")}
        </label>
        {message && (
          <p role="alert" className="text-sm font-medium text-error">
            {message}
          </p>
        )}
      </DialogBody>
      <footer className={cn(ds.dialogActions, "shrink-0 border-t border-border p-4")}>
        <POSButton variant="secondary" disabled={isSaving} onClick={close}>
          {customerTranslate("Annuler")}
        </POSButton>
        <POSButton variant="action" disabled={isSaving} onClick={() => void save()}>
          {isSaving ? customerTranslate("Enregistrement...") : customerTranslate("Enregistrer")}
        </POSButton>
      </footer>
    </DialogFrame>
  );
}
