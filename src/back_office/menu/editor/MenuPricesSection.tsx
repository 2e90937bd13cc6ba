import { Check, Eye, EyeOff, RefreshCw, Save, Trash2 } from "lucide-react";
import { plainPrice } from "@/back_office/shared/catalogue/prices";
import { currencySymbol, shortAmount, tr } from "@/i18n";
import { cn, ds, ErrorRetry } from "@/ui/kit";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { isEdited, type MenuPriceRow, useMenuPrices } from "./useMenuPrices";

interface MenuPricesSectionProps {
  productId: string | undefined;
  basePrice: number;
}

export function MenuPricesSection({ productId, basePrice }: MenuPricesSectionProps) {
  const prices = useMenuPrices(productId);
  const { rows } = prices;
  if (!productId) return <p className="text-sm text-muted">{tr("Disponible apres la creation de l'article.")}</p>;
  if (prices.hasFailed) return <ErrorRetry onRetry={prices.retry} />;
  if (!rows) return <PlaceholderRows count={3} />;
  if (rows.length === 0)
    return (
      <p className="text-sm text-muted">
        {tr("Aucun menu configure. Cree des menus dans Menus pour gerer les prix par menu.")}
      </p>
    );

  return (
    <div className="flex flex-col gap-2">
      <p className="text-sm text-muted">
        {tr("Renseigne un prix puis clique sur Enregistrer. Vide = prix de base (")}
        {shortAmount(basePrice)}).
      </p>
      {/* Each way of serving opens this list: a price for takeaway would be that of the dining room unawares. */}
      <p className="text-sm text-muted">
        {tr("Un seul prix par menu : il vaut sur place, à emporter et en livraison, et remplace le prix à emporter.")}
      </p>
      {rows.map((row) =>
        row.isUnknown ? (
          <UnknownRow key={row.menu.id} row={row} onRetry={prices.retry} />
        ) : (
          <Row key={row.menu.id} row={row} basePrice={basePrice} prices={prices} />
        ),
      )}
    </div>
  );
}

const UnknownRow = ({ row, onRetry }: { row: MenuPriceRow; onRetry: () => void }) => (
  <div
    role="alert"
    className="flex items-center gap-2 rounded-md border border-warning-solid/40 bg-warning-solid/10 ps-3 text-sm"
  >
    <p className="min-w-0 flex-1 py-2">
      <span className="font-semibold">{row.menu.name}</span> — {tr("Le contenu de ce menu n'a pas pu etre lu.")}
    </p>
    <button
      type="button"
      title={tr("Reessayer")}
      aria-label={`${tr("Reessayer")} ${row.menu.name}`}
      onClick={onRetry}
      className={ds.iconButton}
    >
      <RefreshCw aria-hidden size={18} />
    </button>
  </div>
);

function Row({
  row,
  basePrice,
  prices,
}: {
  row: MenuPriceRow;
  basePrice: number;
  prices: ReturnType<typeof useMenuPrices>;
}) {
  const { menu, isAttached, price, isVisible } = row;
  const isWriting = prices.writingId !== undefined;
  const attachLabel = isAttached ? tr("Dans ce menu") : tr("Ajouter a ce menu");
  const EyeIcon = isVisible ? Eye : EyeOff;

  return (
    <div
      role="group"
      aria-label={menu.name}
      className={cn(
        "rounded-md border border-border p-2",
        isAttached && (isVisible ? "border-action-text/40 bg-action/8" : "border-warning-solid/40 bg-warning-solid/10"),
      )}
    >
      <div className="flex items-center gap-2">
        <button
          type="button"
          title={attachLabel}
          aria-label={`${attachLabel} : ${menu.name}`}
          disabled={isAttached || isWriting}
          onClick={() => void prices.write(row)}
          className="focus-halo flex size-11 shrink-0 items-center justify-center rounded-md"
        >
          <span
            className={cn(
              "flex size-6 items-center justify-center rounded-sm border",
              isAttached ? "border-transparent bg-action text-action-foreground" : "border-light",
            )}
          >
            {isAttached && <Check aria-hidden size={16} />}
          </span>
        </button>
        <span className="min-w-0 flex-1 break-words text-sm font-semibold">{menu.name}</span>
        {isAttached && <span className={cn(ds.badge.base, ds.badge.action)}>{tr("Dans ce menu")}</span>}
      </div>
      <div className="mt-1 flex flex-wrap items-center gap-2">
        <input
          inputMode="decimal"
          aria-label={`${tr("Prix")} : ${menu.name}`}
          value={price}
          placeholder={plainPrice(basePrice)}
          onChange={(event) => prices.edit(menu.id, { price: event.target.value })}
          onKeyDown={(event) => {
            if (event.key === "Enter") void prices.write(row);
          }}
          className={cn(ds.form.input, "w-24 flex-1 tabular-nums")}
        />
        <span className="text-sm text-muted">{currencySymbol()}</span>
        <span className="text-xs text-muted">{price.trim() ? tr("Prix specifique") : tr("Prix de base")}</span>
        {isAttached && (
          <button
            type="button"
            aria-pressed={isVisible}
            onClick={() => prices.edit(menu.id, { isVisible: !isVisible })}
            className="focus-halo flex h-11 items-center gap-1 rounded-sm px-2 text-sm font-semibold text-muted"
          >
            <EyeIcon aria-hidden size={16} />
            {isVisible ? tr("Visible") : tr("Masque")}
          </button>
        )}
        <button
          type="button"
          title={tr("Enregistrer ce prix")}
          aria-label={`${tr("Enregistrer ce prix")} : ${menu.name}`}
          disabled={isWriting || (isAttached && !isEdited(row))}
          onClick={() => void prices.write(row)}
          className={ds.iconButton}
        >
          <Save aria-hidden size={18} />
        </button>
        {isAttached && (
          <button
            type="button"
            title={tr("Retirer de ce menu")}
            aria-label={`${tr("Retirer de ce menu")} : ${menu.name}`}
            disabled={isWriting}
            onClick={() => void prices.remove(row)}
            className={cn(ds.iconButton, "text-error")}
          >
            <Trash2 aria-hidden size={18} />
          </button>
        )}
      </div>
    </div>
  );
}
