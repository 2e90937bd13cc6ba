import { useState } from "react";
import { isTypedPrice } from "@/back_office/shared/catalogue/prices";
import type { AdminProduct } from "@/back_office/shared/catalogue/records";
import { missingFrame } from "@/back_office/shared/Field";
import { FloatingBar } from "@/back_office/shared/selection/FloatingBar";
import { shortAmount, tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import type { PriceDrafts } from "./usePriceDrafts";

interface PriceFieldProps {
  product: AdminProduct;
  /** While the price is edited. */
  text: string | undefined;
  drafts: Pick<PriceDrafts, "start" | "set" | "cancel">;
}

/** A price that becomes a field when it is pressed. */
export function PriceField({ product, text, drafts }: PriceFieldProps) {
  // A row comes back with its field when somebody scrolls or searches, and must not take what is typed elsewhere.
  const [isPressed, setPressed] = useState(false);
  const label = tr("Prix de {{p0}}", { p0: product.name });

  if (text !== undefined) {
    return (
      <input
        autoFocus={isPressed}
        inputMode="decimal"
        aria-label={label}
        aria-invalid={!isTypedPrice(text)}
        value={text}
        onChange={(event) => drafts.set(product, event.target.value)}
        onKeyDown={(event) => {
          if (event.key === "Escape") drafts.cancel(product.id);
        }}
        className={cn(ds.form.input, "w-24 shrink-0 text-end tabular-nums", !isTypedPrice(text) && missingFrame)}
      />
    );
  }

  const promo = product.isPromo ? product.promoPrice : null;

  return (
    <button
      type="button"
      aria-label={`${label} : ${shortAmount(promo ?? product.price)}`}
      onClick={() => {
        setPressed(true);
        drafts.start(product);
      }}
      className="focus-halo flex h-11 min-w-20 shrink-0 flex-col items-end justify-center rounded-sm px-2 text-sm font-semibold tabular-nums can-hover:bg-surface-2"
    >
      {shortAmount(promo ?? product.price)}
      {promo !== null && <s className="text-xs font-normal text-muted">{shortAmount(product.price)}</s>}
    </button>
  );
}

export function PriceDraftBar({
  drafts,
}: {
  drafts: Pick<PriceDrafts, "count" | "unreadable" | "canSave" | "isSaving" | "clear"> & {
    save: () => Promise<unknown>;
  };
}) {
  if (drafts.count === 0) return null;

  return (
    <FloatingBar label={tr("Prix modifies")}>
      <p className="px-2 text-sm font-semibold tabular-nums">
        {drafts.count} {drafts.count > 1 ? tr("prix modifies") : tr("prix modifie")}
        {drafts.unreadable.length > 0 && (
          <span role="alert" className="block text-error">
            {tr("Prix illisible : {{p0}}", { p0: drafts.unreadable.join(", ") })}
          </span>
        )}
      </p>
      <POSButton
        variant="action"
        size="sm"
        disabled={!drafts.canSave}
        onClick={() => void drafts.save()}
        className="px-4"
      >
        {drafts.isSaving ? tr("Enregistrement...") : tr("Enregistrer")}
      </POSButton>
      <POSButton variant="ghost" size="sm" disabled={drafts.isSaving} onClick={drafts.clear} className="px-4">
        {tr("Annuler")}
      </POSButton>
    </FloatingBar>
  );
}
