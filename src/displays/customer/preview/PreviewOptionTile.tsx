import { Check } from "lucide-react";
import { formatMoney, tr } from "@/i18n";
import type { PreviewOption } from "@/register/display/displayPreview";
import { cn } from "@/ui/kit";
import { DisplayImage } from "../DisplayImage";

interface PreviewOptionTileProps {
  option: PreviewOption;
  /** Of a group whose options are in until they are taken out. */
  ingredient: boolean;
}

const LOOKS = {
  chosen: {
    tile: "scale-104 border-action-text shadow-raised",
    picture: "bg-action/15 text-action-text",
    price: "text-action-text",
  },
  removed: { tile: "border-dashed border-error", picture: "bg-surface-2 text-muted", price: "text-error" },
  offered: { tile: "border-border", picture: "bg-surface-2 text-muted", price: "text-muted" },
} as const;

export function PreviewOptionTile({ option: { name, price, selected, image }, ingredient }: PreviewOptionTileProps) {
  const isChosen = selected && !ingredient;
  const isRemoved = !selected && ingredient;

  const lookName = () => {
    if (isChosen) return "chosen";
    return isRemoved ? "removed" : "offered";
  };

  const look = LOOKS[lookName()];

  const status = () => {
    if (isRemoved) return tr("Retiré");
    return price > 0 && !ingredient ? formatMoney(price, { sign: "always" }) : tr("Inclus");
  };

  return (
    <li className={cn("display-spring relative flex flex-col rounded-lg border-3 bg-surface p-3", look.tile)}>
      <DisplayImage
        src={image}
        name={name}
        className={cn(
          "aspect-4/3 w-full rounded-md text-5xl",
          image ? "bg-white" : look.picture,
          isRemoved && "opacity-40 grayscale",
        )}
      />
      <span
        className={cn(
          "mt-2.5 line-clamp-2 font-display text-xl leading-tight font-semibold break-words",
          isRemoved && "text-muted line-through",
        )}
      >
        {name}
      </span>
      <span className={cn("mt-1 text-lg font-semibold tabular-nums", look.price)}>{status()}</span>
      {isChosen && (
        <span className="display-mark absolute -end-2.5 -top-2.5 flex size-9 items-center justify-center rounded-full bg-action text-action-foreground">
          <Check aria-hidden className="size-6" strokeWidth={3} />
        </span>
      )}
    </li>
  );
}
