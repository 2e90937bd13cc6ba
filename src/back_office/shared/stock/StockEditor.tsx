import { Infinity as InfinityIcon } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { Field, missingFrame } from "@/back_office/shared/Field";
import { isReturnPast } from "@/back_office/shared/saleStop";
import { useGuardedSave } from "@/back_office/shared/useGuardedSave";
import { isAtThreshold } from "@/core/menu/stockRules";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { changedFields, refusal, RefusedEntry } from "@/ui/settings";
import type { StockRecord, StockUpdate } from "./records";
import { ShortageForm } from "./ShortageForm";
import { parseStockInteger, stockChanges, type StockForm, stockForm } from "./stockForm";

interface StockEditorProps {
  stock: StockRecord | null | undefined;
  /** Writes what was edited, and gives back the stock as it then is. */
  save: (changes: StockUpdate) => Promise<StockRecord>;
  /** What a failed save is reported as. */
  context: string;
  children?: ReactNode;
}

/**
 * The stock of a product or of an option, written by itself. Sales go on meanwhile: a newer record changes only the
 * fields that nobody has edited.
 */
export function StockEditor({ stock, save, context, children }: StockEditorProps) {
  const [loaded, setLoaded] = useState(() => stockForm(stock));
  const [form, setForm] = useState(loaded);
  const [lastStock, setLastStock] = useState(() => JSON.stringify(stock));

  if (lastStock !== JSON.stringify(stock)) {
    const latest = stockForm(stock);
    setLastStock(JSON.stringify(stock));
    setLoaded(latest);
    setForm({ ...latest, ...changedFields(loaded, form) });
  }

  const id = useId();
  const set = (changes: Partial<StockForm>) => setForm((current) => ({ ...current, ...changes }));
  const quantity = parseStockInteger(form.quantity);
  const threshold = parseStockInteger(form.threshold);

  const { isSaving, save: submit } = useGuardedSave({
    isDirty: JSON.stringify(form) !== JSON.stringify(loaded),
    write: async () => {
      // Whoever saves it with the editor that it stands in may not see its fields.
      if (quantity === undefined) throw new RefusedEntry(`${tr("Stock")} : ${tr("Quantite invalide.")}`);
      if (threshold === undefined) throw new RefusedEntry(`${tr("Stock")} : ${tr("Seuil invalide.")}`);

      if (!form.isAvailable && !form.until)
        throw new RefusedEntry(tr("Choisis une date de retour pour la rupture temporaire"));

      // Only a new end is checked. One that was saved earlier may have passed by now, and must not keep other edits
      // from being saved.
      const isNewEnd = loaded.isAvailable || form.until !== loaded.until;
      if (!form.isAvailable && isNewEnd && isReturnPast(form.until))
        throw new RefusedEntry(tr("La date de retour est déjà passée."));

      const saved = stockForm(await save(stockChanges(form, loaded)));
      setLoaded(saved);
      // What was typed meanwhile is still to be saved.
      setForm((current) => ({ ...saved, ...changedFields(form, current) }));
      toast(tr("Stock mis a jour"), "success");
    },
    onFailed: refusal(context, tr("Erreur lors de la mise a jour du stock")),
  });

  return (
    <div className="flex flex-col gap-4">
      <h3 className={ds.text.sectionTitle}>{tr("Etat du stock")}</h3>
      <Field
        label={tr("Quantite en stock (vide = illimite)")}
        htmlFor={`${id}-quantity`}
        error={quantity === undefined && tr("Quantite invalide.")}
      >
        <div className="flex items-center gap-2">
          <input
            id={`${id}-quantity`}
            inputMode="decimal"
            value={form.quantity}
            onChange={(event) => set({ quantity: event.target.value })}
            placeholder={tr("Illimite")}
            className={cn(ds.form.input, quantity === undefined && missingFrame)}
          />
          {typeof quantity !== "number" && <InfinityIcon aria-hidden size={20} className="shrink-0 text-muted" />}
        </div>
      </Field>
      <Field
        label={tr("Seuil de stock bas (optionnel)")}
        htmlFor={`${id}-threshold`}
        error={threshold === undefined && tr("Seuil invalide.")}
      >
        <input
          id={`${id}-threshold`}
          inputMode="decimal"
          value={form.threshold}
          onChange={(event) => set({ threshold: event.target.value })}
          placeholder={tr("Ex: 5")}
          className={cn(ds.form.input, threshold === undefined && missingFrame)}
        />
      </Field>
      {typeof threshold === "number" && isAtThreshold({ quantity, lowStockThreshold: threshold }) && (
        <p className="rounded-md bg-warning-solid/15 px-3 py-2 text-sm font-semibold text-warning">
          {tr("Stock bas atteint (≤ {{p0}})", { p0: threshold })}
        </p>
      )}
      <label className="flex min-h-11 items-center gap-3 text-sm font-semibold">
        <input
          type="checkbox"
          checked={form.isAvailable}
          onChange={(event) => set({ isAvailable: event.target.checked })}
          className="size-5 accent-action"
        />
        {tr("Disponible a la vente")}
      </label>
      {!form.isAvailable && (
        <section
          aria-label={tr("Rupture temporaire")}
          className="flex flex-col gap-3 rounded-md border border-warning-solid/40 bg-warning-solid/10 p-3"
        >
          <h4 className={ds.text.sectionTitle}>{tr("Rupture temporaire")}</h4>
          <ShortageForm shortage={form} onChange={set} dateLabel={tr("Date/heure de retour")} />
        </section>
      )}
      <POSButton disabled={isSaving || quantity === undefined || threshold === undefined} onClick={() => void submit()}>
        {isSaving ? tr("Enregistrement...") : tr("Enregistrer le stock")}
      </POSButton>
      {children}
    </div>
  );
}
