import { BookOpen, ShoppingBag, Truck, type LucideIcon, Utensils } from "lucide-react";
import { useState } from "react";
import { parseOptionalPrice, parsePriceInput, plainPrice } from "@/back_office/shared/catalogue/prices";
import { missingFrame } from "@/back_office/shared/Field";
import { currencySymbol, tr } from "@/i18n";
import { cn, ds, SegmentButton, SegmentedControl } from "@/ui/kit";
import { MenuPricesSection } from "./MenuPricesSection";
import type { ProductTabProps } from "./productForm";

interface PriceRow {
  key: "dine-in" | "takeaway" | "delivery";
  icon: LucideIcon;
  label: string;
  hint: string;
  value: string;
  placeholder: string;
  onChange?: (text: string) => void;
  /** What a menu without a price of its own asks. */
  basePrice: number;
  /** The field's name on the page, for whoever is led to it. */
  input?: string;
  fault?: string | undefined;
}

/** The restaurant's rates and the product's own, which may be an older one. */
export const vatChoices = (vatRates: readonly number[], current: string): string[] =>
  [...new Set([...vatRates.map(String), current])].filter(Boolean).sort((a, b) => Number(a) - Number(b));

interface PricingTabProps extends ProductTabProps {
  productId: string | undefined;
  vatRates: readonly number[];
}

export function PricingTab({ form, set, missing, productId, vatRates }: PricingTabProps) {
  const [openRow, setOpenRow] = useState<PriceRow["key"]>();
  const price = parsePriceInput(form.price);
  const noPrice = () =>
    form.price.trim() === "" ? tr("Le prix est obligatoire (0 pour un article offert)") : tr("Prix illisible.");
  const isPriced = Number.isFinite(price);
  const dineInPrice = isPriced ? price : 0;
  const shownPrice = isPriced ? plainPrice(price) : "";
  const rows: PriceRow[] = [
    {
      key: "dine-in",
      icon: Utensils,
      label: tr("Sur place"),
      hint: tr("Prix principal"),
      value: form.price,
      placeholder: "0,00",
      onChange: (text) => set("price", text),
      basePrice: dineInPrice,
      input: "product-price",
      fault: missing.includes("price") ? noPrice() : undefined,
    },
    {
      key: "takeaway",
      icon: ShoppingBag,
      label: tr("A emporter"),
      hint: tr("Vide = prix sur place"),
      value: form.takeawayPrice,
      placeholder: shownPrice || tr("Identique"),
      onChange: (text) => set("takeawayPrice", text),
      basePrice: parseOptionalPrice(form.takeawayPrice) ?? dineInPrice,
      input: "product-takeaway-price",
      fault: missing.includes("takeawayPrice") ? tr("Prix illisible.") : undefined,
    },
    {
      key: "delivery",
      icon: Truck,
      label: tr("Livraison"),
      hint: tr("Utilise le prix sur place pour l'instant"),
      value: shownPrice,
      placeholder: tr("Identique"),
      basePrice: dineInPrice,
    },
  ];

  return (
    <div className="flex flex-col gap-4">
      <div role="group" aria-label={tr("Mesure")}>
        <p className={cn(ds.form.label, "mb-1.5")}>{tr("Mesure")}</p>
        <SegmentedControl>
          <SegmentButton
            active={form.pricingType === "UNIT"}
            onClick={() => set("pricingType", "UNIT")}
            className="h-11 flex-1 px-3 text-sm"
          >
            {tr("À l'unité")}
          </SegmentButton>
          <SegmentButton
            active={form.pricingType === "WEIGHT"}
            onClick={() => set("pricingType", "WEIGHT")}
            className="h-11 flex-1 px-3 text-sm"
          >
            {tr("Au poids")}
          </SegmentButton>
        </SegmentedControl>
        {form.pricingType === "WEIGHT" && (
          <p className="mt-1.5 text-xs text-muted">
            {tr("La caisse ne pèse pas : elle vend l’article au prix indiqué, à la pièce.")}
          </p>
        )}
      </div>
      {rows.map(({ key, icon: Icon, label, hint, value, placeholder, onChange, basePrice, input, fault }) => (
        <section key={key} aria-label={label} className="rounded-md border border-border bg-surface p-3">
          <div className="flex items-center gap-3">
            <Icon aria-hidden size={18} className="shrink-0 text-muted" />
            <div className="min-w-0 flex-1">
              <p className="text-sm font-semibold">{label}</p>
              <p className="text-xs text-muted">{hint}</p>
              {/* Each row has the list: who sets a rate for takeaway would set that of the dining room unawares. */}
              {key === "takeaway" && (
                <p className="text-xs text-muted">
                  {tr("Un article n’a qu’un taux de TVA : il vaut aussi sur place.")}
                </p>
              )}
            </div>
            <button
              type="button"
              title={tr("Ajouter un prix spécifique au menu")}
              aria-label={`${tr("Ajouter un prix spécifique au menu")} : ${label}`}
              aria-expanded={openRow === key}
              onClick={() => setOpenRow(openRow === key ? undefined : key)}
              className={cn(ds.iconButton, openRow === key && "bg-action/12 text-action-text")}
            >
              <BookOpen aria-hidden size={18} />
            </button>
          </div>
          <div className="mt-2 flex items-center gap-2">
            <span className="text-sm text-muted">{currencySymbol()}</span>
            <input
              id={input}
              inputMode="decimal"
              aria-label={`${tr("Prix")} : ${label}`}
              value={value}
              disabled={!onChange}
              onChange={(event) => onChange?.(event.target.value)}
              placeholder={placeholder}
              className={cn(ds.form.input, "min-w-0 flex-1 tabular-nums disabled:opacity-60", fault && missingFrame)}
            />
            <select
              aria-label={`${tr("TVA")} : ${label}`}
              value={form.vatRate}
              disabled={!onChange}
              onChange={(event) => set("vatRate", event.target.value)}
              className={cn(ds.select, "bg-background disabled:opacity-60")}
            >
              {vatChoices(vatRates, form.vatRate).map((rate) => (
                <option key={rate} value={rate}>
                  {tr("{{p0}}% TVA", { p0: rate })}
                </option>
              ))}
            </select>
          </div>
          {fault && (
            <p role="alert" className="mt-1 text-sm text-error">
              {fault}
            </p>
          )}
          {openRow === key && (
            <div className="mt-3 border-t border-border pt-3">
              <h3 className={cn(ds.text.sectionTitle, "mb-2")}>{tr("Prix specifique au menu")}</h3>
              <MenuPricesSection productId={productId} basePrice={basePrice} />
            </div>
          )}
        </section>
      ))}
    </div>
  );
}
