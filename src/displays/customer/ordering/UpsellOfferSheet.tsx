import { Plus, Sparkles } from "lucide-react";
import type { Product } from "@/core/menu/menu";
import { formatMoney, tr } from "@/i18n";
import { effectivePriceOf } from "@/pricing/productPrice";
import type { UpsellOffer } from "@/register/display/upsell";
import { DialogLayer } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";
import { DisplayImage } from "../DisplayImage";

const UpsellProductCard = ({ product, onPick }: { product: Product; onPick: (product: Product) => void }) => (
  <button
    type="button"
    onClick={() => onPick(product)}
    className="focus-halo flex min-w-0 flex-1 flex-col overflow-hidden rounded-lg border border-border bg-background text-start shadow-raised active:border-action-text sm:max-w-80"
  >
    <DisplayImage
      src={product.image}
      name={product.name}
      className="aspect-4/3 max-h-[calc(var(--display-height)*0.3)] w-full bg-surface-2 text-6xl text-muted"
    />
    <span className="flex w-full flex-1 flex-col gap-1 p-4">
      <span className="line-clamp-2 font-display text-2xl leading-tight font-semibold break-words">{product.name}</span>
      <span className="text-2xl font-bold text-action-text tabular-nums">{`+${formatMoney(effectivePriceOf(product))}`}</span>
    </span>
    <span className="flex min-h-14 w-full items-center justify-center gap-2 bg-action font-display text-xl font-bold text-action-foreground">
      <Plus aria-hidden className="size-6" />
      {tr("Ajouter")}
    </span>
  </button>
);

interface UpsellOfferSheetProps {
  offer: UpsellOffer;
  onAdd: (product: Product) => void;
  onDismiss: () => void;
}

/** A suggestion of the till. It stays until the till takes it back. */
export const UpsellOfferSheet = ({ offer, onAdd, onDismiss }: UpsellOfferSheetProps) => (
  <DialogLayer
    className="fixed inset-0 z-40 flex animate-fade-in items-end justify-center bg-black/60"
    onDismiss={onDismiss}
  >
    <div
      role="dialog"
      aria-label={offer.message}
      className="animate-sheet-in max-h-full w-full overflow-y-auto rounded-t-xl bg-surface px-8 pt-6 pb-7 text-main shadow-float select-none"
    >
      <p className="flex items-center justify-center gap-2 text-lg font-semibold text-action-text">
        <Sparkles aria-hidden className="size-5" />
        {tr("Suggestion")}
      </p>
      <h2 className="mt-1 text-center font-display text-5xl leading-tight font-bold text-balance">{offer.message}</h2>
      <div className="mt-6 flex justify-center gap-5">
        {offer.products.map((product) => (
          <UpsellProductCard key={product.id} product={product} onPick={onAdd} />
        ))}
      </div>
      <button
        type="button"
        onClick={onDismiss}
        className={cn(ds.button.base, ds.button.secondary, "focus-halo mt-6 min-h-16 w-full text-2xl")}
      >
        {tr("Non merci")}
      </button>
    </div>
  </DialogLayer>
);
