import { Infinity as InfinityIcon } from "lucide-react";
import { useState } from "react";
import { Field, missingFrame } from "@/back_office/shared/Field";
import { inHours, tomorrowMorning } from "@/back_office/shared/saleStop";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { type AdminStock, updateStockQuantity } from "@/back_office/shared/catalogue/stock";
import { reportError } from "@/core/errors/reportError";
import { toDatetimeLocalValue } from "@/core/menu/availability";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { DateTimeField } from "@/ui/date";
import { cn, ds, POSButton } from "@/ui/kit";
import { parseStockInteger, stockChanges, type StockForm, stockForm } from "./productStock";

interface ProductStockTabProps {
  productId: string | undefined;
  stock: AdminProduct["stock"];
  onStockUpdated?: ((productId: string, stock: AdminStock) => void) | undefined;
}

/** The stock of a product, written by itself. A new record from the server begins it anew. */
export function ProductStockTab(props: ProductStockTabProps) {
  if (!props.productId) return <p className="text-sm text-muted">{tr("Le stock sera disponible apres la creation de l'article.")}</p>;
  return <StockEditor key={JSON.stringify(props.stock)} {...props} productId={props.productId} />;
}

const presets = () => [
  { label: tr("1h"), until: () => inHours(1), reason: "1h" },
  { label: tr("2h"), until: () => inHours(2), reason: "2h" },
  { label: tr("24h"), until: () => inHours(24), reason: "24h" },
  { label: tr("Demain"), until: () => tomorrowMorning(), reason: tr("Jusqu a demain") },
];

function StockEditor({ productId, stock, onStockUpdated }: ProductStockTabProps & { productId: string }) {
  const [loaded, setLoaded] = useState(() => stockForm(stock));
  const [form, setForm] = useState(loaded);
  const [isSaving, setSaving] = useState(false);
  const set = (changes: Partial<StockForm>) => setForm((current) => ({ ...current, ...changes }));
  const quantity = parseStockInteger(form.quantity);
  const threshold = parseStockInteger(form.threshold);

  const save = async () => {
    if (!form.isAvailable && !form.until) {
      toast(tr("Choisis une date de retour pour la rupture temporaire"), "error");
      return;
    }
    setSaving(true);
    try {
      const { data } = await updateStockQuantity(productId, stockChanges(form, loaded));
      setLoaded(stockForm(data));
      setForm(stockForm(data));
      onStockUpdated?.(productId, data);
      toast(tr("Stock mis a jour"), "success");
    } catch (error) {
      reportError("ProductStockTab:updateStockQuantity", error);
      toast(tr("Erreur lors de la mise a jour du stock"), "error");
    } finally {
      setSaving(false);
    }
  };
  return (
    <div className="flex flex-col gap-4">
      <h3 className={ds.text.sectionTitle}>{tr("Etat du stock")}</h3>
      <Field label={tr("Quantite en stock (vide = illimite)")} htmlFor="stock-quantity" error={quantity === undefined && tr("Quantite invalide.")}>
        <div className="flex items-center gap-2">
          <input id="stock-quantity" inputMode="numeric" value={form.quantity} onChange={(event) => set({ quantity: event.target.value })} placeholder={tr("Illimite")} className={cn(ds.form.input, quantity === undefined && missingFrame)} />
          {typeof quantity !== "number" && <InfinityIcon aria-hidden size={20} className="shrink-0 text-muted" />}
        </div>
      </Field>
      <Field label={tr("Seuil de stock bas (optionnel)")} htmlFor="stock-threshold" error={threshold === undefined && tr("Seuil invalide.")}>
        <input id="stock-threshold" inputMode="numeric" value={form.threshold} onChange={(event) => set({ threshold: event.target.value })} placeholder={tr("Ex: 5")} className={cn(ds.form.input, threshold === undefined && missingFrame)} />
      </Field>
      {typeof quantity === "number" && typeof threshold === "number" && quantity <= threshold && (
        <p className="rounded-md bg-warning-solid/15 px-3 py-2 text-sm font-semibold text-warning">{tr("Stock bas atteint (≤ {{p0}})", { p0: threshold })}</p>
      )}
      <label className="flex min-h-11 items-center gap-3 text-sm font-semibold">
        <input type="checkbox" checked={form.isAvailable} onChange={(event) => set({ isAvailable: event.target.checked })} className="size-5 accent-action" />
        {tr("Disponible a la vente")}
      </label>
      {!form.isAvailable && (
        <section aria-label={tr("Rupture temporaire")} className="flex flex-col gap-3 rounded-md border border-warning-solid/40 bg-warning-solid/10 p-3">
          <h4 className={ds.text.sectionTitle}>{tr("Rupture temporaire")}</h4>
          <div className="grid grid-cols-4 gap-2">
            {presets().map(({ label, until, reason }) => (
              <button key={label} type="button" onClick={() => set({ until: toDatetimeLocalValue(until().toISOString()), reason })} className={cn(ds.button.base, ds.button.secondary, ds.focusRing, "h-11 px-2 text-sm")}>
                {label}
              </button>
            ))}
          </div>
          <Field label={tr("Date/heure de retour")}>
            <DateTimeField label={tr("Date/heure de retour")} value={form.until} onChange={(until) => set({ until })} />
          </Field>
        </section>
      )}
      <POSButton disabled={isSaving || quantity === undefined || threshold === undefined} onClick={() => void save()}>
        {isSaving ? tr("Enregistrement...") : tr("Enregistrer le stock")}
      </POSButton>
      <p className="text-sm text-muted">{tr("Le mouvement de stock detaille (reassort, casse, inventaire) est gere depuis la page Stocks.")}</p>
    </div>
  );
}
