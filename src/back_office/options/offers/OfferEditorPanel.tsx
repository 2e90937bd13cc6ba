import { useId, useState } from "react";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { Field, missingFrame } from "@/back_office/shared/Field";
import { SidePanel } from "@/back_office/shared/SidePanel";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { currencySymbol, tr } from "@/i18n";
import { DateField, ScheduleFields, todayKey } from "@/ui/date";
import { ImageUpload } from "@/ui/image";
import { cn, ds, POSButton, SegmentButton, SegmentedControl } from "@/ui/kit";
import { RefusedEntry } from "@/ui/settings";
import { ChoiceChips } from "../shared/ChoiceChips";
import { useCreateOnce } from "../shared/createOnce";
import { discountFault, offerForm, type OfferForm, offerPayload } from "./offerForm";
import { fetchOffers, type Offer, OFFERS_PATH, updateOffer } from "./offers";

interface OfferEditorPanelProps {
  /** None for a new offer. */
  offer: Offer | undefined;
  categories: readonly AdminCategory[];
  products: readonly AdminProduct[];
  onClose: () => void;
  onSaved: () => void;
}

interface PartProps {
  form: OfferForm;
  set: (changes: Partial<OfferForm>) => void;
}

function Reduction({ form, set, showsErrors }: PartProps & { showsErrors: boolean }) {
  const fault = showsErrors && (discountFault(form) ?? false);
  const types = [
    [null, tr("Aucune")],
    ["PERCENT", "% off"],
    ["FIXED", `${currencySymbol()} off`],
  ] as const;

  return (
    <Field
      label={tr("Réduction (optionnel)")}
      error={fault}
      {...(form.discountType
        ? {
            hint: tr(
              "À la caisse, les formules ne comptent pas les articles en promotion : « 4 pour 3 » peut coûter plus.",
            ),
          }
        : {})}
    >
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedControl role="group" aria-label={tr("Type de réduction")}>
          {types.map(([type, label]) => (
            <SegmentButton
              key={label}
              active={form.discountType === type}
              onClick={() => set({ discountType: type })}
              className="h-9 px-3 text-sm"
            >
              {label}
            </SegmentButton>
          ))}
        </SegmentedControl>
        {form.discountType && (
          <input
            inputMode="decimal"
            aria-label={tr("Valeur de la réduction")}
            aria-invalid={Boolean(fault)}
            placeholder="0"
            value={form.discountValue}
            onChange={(event) => set({ discountValue: event.target.value })}
            className={cn(ds.form.input, "w-28 tabular-nums", fault && missingFrame)}
          />
        )}
      </div>
    </Field>
  );
}

function When({ form, set }: PartProps) {
  return (
    <>
      <Field label={tr("Plage de dates")}>
        <div className="grid gap-3 sm:grid-cols-2">
          <div>
            <p className="mb-1 text-sm text-muted">{tr("Début")}</p>
            <DateField
              label={tr("Début")}
              value={form.startsOn}
              // Last month's offer is put on again: its former end follows, and does not keep it in the past.
              onChange={(startsOn) =>
                set({ startsOn, ...(form.endsOn && form.endsOn < startsOn && { endsOn: startsOn }) })
              }
            />
          </div>
          <div>
            <p className="mb-1 text-sm text-muted">{tr("Fin (optionnel)")}</p>
            <DateField
              label={tr("Fin (optionnel)")}
              value={form.endsOn}
              onChange={(endsOn) => set({ endsOn })}
              min={form.startsOn}
              clearable
            />
          </div>
        </div>
      </Field>
      <Field label={tr("Créneau récurrent (optionnel)")}>
        <ScheduleFields
          availableFrom={form.availableFrom}
          availableTo={form.availableTo}
          availableDays={form.availableDays}
          onFromChange={(availableFrom) => set({ availableFrom })}
          onToChange={(availableTo) => set({ availableTo })}
          onDaysChange={(availableDays) => set({ availableDays })}
        />
      </Field>
    </>
  );
}

export function OfferEditorPanel({ offer, categories, products, onClose, onSaved }: OfferEditorPanelProps) {
  const id = useId();
  const [loaded] = useState(() => offerForm(offer, todayKey()));
  const [form, setForm] = useState(loaded);
  const [isUploading, setUploading] = useState(false);
  const [showsErrors, setShowsErrors] = useState(false);
  const createOnce = useCreateOnce(OFFERS_PATH, fetchOffers);
  const set = (changes: Partial<OfferForm>) => setForm((current) => ({ ...current, ...changes }));

  const { isSaving, save } = useGuardedSave({
    isDirty: JSON.stringify(form) !== JSON.stringify(loaded),
    canSave: !isUploading,
    write: async () => {
      if (form.name.trim() === "") throw new RefusedEntry(tr("Nom requis"));

      setShowsErrors(true);
      const fault = discountFault(form);
      if (fault) throw new RefusedEntry(fault);

      if (offer) await updateOffer(offer.id, withStart(offerPayload(form), offerPayload(loaded)));
      else await createOnce(offerPayload(form));
      toast(tr("Offre enregistrée"), "success");
      onSaved();
    },
  });

  const saveLabel = () => {
    if (isUploading) return tr("Envoi…");
    if (isSaving) return "…";
    return offer ? tr("Enregistrer") : tr("Créer");
  };

  return (
    <SidePanel
      title={offer ? tr("Modifier l'offre") : tr("Nouvelle offre")}
      onClose={onClose}
      actions={
        <POSButton
          variant="action"
          size="sm"
          disabled={form.name.trim() === "" || isSaving || isUploading}
          onClick={() => void save()}
          className="px-4"
        >
          {saveLabel()}
        </POSButton>
      }
    >
      <div className="flex flex-col gap-4">
        <Field label={tr("Nom *")} htmlFor={`${id}name`}>
          <input
            id={`${id}name`}
            autoFocus
            value={form.name}
            onChange={(event) => set({ name: event.target.value })}
            placeholder={tr("Plat du jour, Happy Hour, Promo Saint-Valentin...")}
            className={ds.form.input}
          />
        </Field>
        <Field label={tr("Description")} htmlFor={`${id}description`}>
          <textarea
            id={`${id}description`}
            rows={2}
            value={form.description}
            onChange={(event) => set({ description: event.target.value })}
            className={cn(ds.textarea, "min-h-16 w-full")}
          />
        </Field>
        <ImageUpload
          value={form.image}
          onChange={(url) => set({ image: url ?? null })}
          onUploadingChange={setUploading}
        />
        <Field label={tr("Badge personnalisé")} htmlFor={`${id}badge`}>
          <input
            id={`${id}badge`}
            maxLength={50}
            value={form.badgeText}
            onChange={(event) => set({ badgeText: event.target.value })}
            placeholder={tr("Ex : Plat du jour, -30%")}
            className={ds.form.input}
          />
        </Field>
        <Reduction form={form} set={set} showsErrors={showsErrors} />
        <When form={form} set={set} />
        <Field label={`${tr("Catégories ciblées (")}${form.categoryIds.length})`}>
          <ChoiceChips
            label={tr("Catégories ciblées")}
            choices={categories}
            chosen={form.categoryIds}
            onChange={(categoryIds) => set({ categoryIds })}
          />
        </Field>
        <Field label={`${tr("Produits cibles (")}${form.productIds.length})`}>
          <ChoiceChips
            label={tr("Produits cibles")}
            choices={products}
            chosen={form.productIds}
            onChange={(productIds) => set({ productIds })}
          />
        </Field>
        {form.categoryIds.length + form.productIds.length === 0 && (
          <p className="rounded-md bg-warning-solid/15 px-3 py-2 text-sm font-semibold text-warning">
            {tr("Aucune cible : l'offre s'appliquera à tous les produits et catégories.")}
          </p>
        )}
        <Field label={tr("Priorité (0-100)")} htmlFor={`${id}priority`}>
          <input
            id={`${id}priority`}
            type="number"
            min={0}
            max={100}
            value={form.priority}
            onChange={(event) => set({ priority: event.target.value })}
            className={cn(ds.form.input, "max-w-32")}
          />
        </Field>
        <label className="flex min-h-11 items-center gap-3 text-sm font-semibold">
          <input
            type="checkbox"
            checked={form.active}
            onChange={(event) => set({ active: event.target.checked })}
            className="size-5 accent-action"
          />
          {tr("Active")}
        </label>
      </div>
    </SidePanel>
  );
}
