import { TriangleAlert } from "lucide-react";
import { allergenLabel } from "@/core/menu/allergens";
import { formatMoney, tr } from "@/i18n";
import type { DisplayPreview } from "@/register/display/displayPreview";
import { DisplayImage } from "../DisplayImage";

const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

export const PreviewInfoSheet = ({
  preview: { name, image, description, price, allergens = [] },
}: {
  preview: DisplayPreview;
}) => (
  <div className="flex min-h-0 flex-1 items-center gap-10 overflow-y-auto p-8 [@media(max-width:900px)]:flex-col">
    <DisplayImage
      src={image}
      name={name}
      className="h-full max-h-[560px] min-h-60 w-full min-w-0 flex-1 rounded-xl bg-white text-[10rem] text-varno-green-900 shadow-raised [@media(max-width:900px)]:max-h-[calc(var(--display-height)*0.38)] [@media(max-width:900px)]:flex-none"
      imageClassName="max-h-[92%] max-w-[92%]"
    />
    <div className="w-full min-w-0 flex-1">
      <h1 className="font-display text-6xl leading-[1.1] font-bold text-balance break-words">{name}</h1>
      {description && <p className="mt-4 text-2xl leading-relaxed text-muted">{description}</p>}
      <p className="mt-5 font-display text-5xl font-bold text-action-text tabular-nums">{formatMoney(price)}</p>
      <div className="mt-7 rounded-lg border border-border bg-surface p-5">
        <h2 className="flex items-center gap-2.5 text-xl font-semibold">
          <TriangleAlert aria-hidden className="size-6 text-warning" />
          {tr("Allergènes")}
        </h2>
        {allergens.length > 0 ? (
          <ul className="mt-3 flex flex-wrap gap-2.5">
            {allergens.map((allergen) => (
              <li
                key={allergen}
                className="rounded-full bg-warning-solid/15 px-4 py-1.5 text-xl font-semibold text-warning"
              >
                {capitalized(allergenLabel(allergen))}
              </li>
            ))}
          </ul>
        ) : (
          <p className="mt-2 text-xl text-muted">{tr("Aucun allergène renseigné.")}</p>
        )}
      </div>
    </div>
  </div>
);
