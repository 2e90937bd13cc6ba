import { PackageX, ShoppingCart, TrendingDown } from "lucide-react";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import type { StockAlertRow } from "./stockAlerts";

const LOOKS = {
  out: { icon: PackageX, frame: "border-error/40", tile: "bg-error/10 text-error", text: "text-error" },
  low: {
    icon: TrendingDown,
    frame: "border-warning-solid/50",
    tile: "bg-warning-solid/15 text-warning",
    text: "text-warning",
  },
  reorder: {
    icon: ShoppingCart,
    frame: "border-border",
    tile: "bg-info-solid/10 text-varno-blue-700",
    text: "text-varno-blue-700",
  },
} as const;

interface AlertCardProps {
  alert: StockAlertRow;
  isBusy: boolean;
  onOpen: () => void;
  onReplenish: () => void;
}

/** One thing to do something about, and what to do. */
export function AlertCard({ alert, isBusy, onOpen, onReplenish }: AlertCardProps) {
  const { kind, name, entityType, detail, suggestedQuantity } = alert;
  const { icon: Icon, frame, tile, text } = LOOKS[kind];
  const action = kind === "reorder" ? tr("Commander +{{p0}}", { p0: suggestedQuantity }) : tr("Réapprovisionner");

  return (
    <li className={cn("flex flex-wrap items-center gap-x-3 gap-y-1 rounded-lg border bg-surface p-3", frame)}>
      <button
        type="button"
        onClick={onOpen}
        className="focus-halo flex min-h-11 min-w-0 flex-1 basis-52 items-center gap-3 rounded-sm text-start"
      >
        <span aria-hidden className={cn("flex size-10 shrink-0 items-center justify-center rounded-md", tile)}>
          <Icon size={20} />
        </span>
        <span className="min-w-0">
          <span className="flex items-center gap-2">
            <span className="truncate text-sm font-semibold">{name}</span>
            <span className={cn(ds.badge.base, ds.badge.neutral, "shrink-0 px-1.5 py-0.5")}>
              {entityType === "product" ? tr("Produit") : tr("Composant")}
            </span>
          </span>
          <span className={cn("block text-sm", text)}>
            {detail}
            {kind === "out" && tr(" · masqué à la borne et à la caisse")}
          </span>
        </span>
      </button>
      <POSButton variant="secondary" size="sm" disabled={isBusy} onClick={onReplenish} className="px-4 max-sm:w-full">
        {isBusy ? tr("En cours...") : action}
      </POSButton>
    </li>
  );
}
