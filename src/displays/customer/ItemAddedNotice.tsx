/*
 * Lays one item over the customer's screen, either as a pill at the bottom edge or as a centred
 * card with picture, name, options and price. It has no timer and no close button: it goes when
 * the parent passes an undefined item or stops rendering it. Its only state serves the card, which
 * leaves out a picture that could not be loaded.
 */
import { useState } from "react";
import { formatMoney, tr } from "@/i18n";
import type { CustomerDisplayItem } from "./displayState";

interface ItemAddedNoticeProps {
  item: CustomerDisplayItem | undefined;
  /** A pill that leaves the customer's own choice in view. */
  compact: boolean;
}

/** Says what the cashier has just added. Touches pass through it. */
export function ItemAddedNotice({ item, compact }: ItemAddedNoticeProps) {
  // Keeps the failed address instead of a flag, so an item with another picture gets its try
  // without a reset. The hook has to stay above the early return, since React needs the same hooks
  // on each render.
  const [failed, setFailed] = useState<string>();
  if (!item) return null;

  const { name, image, optionsLabel, price } = item;

  // Needs only the name, and sits on a higher layer than the card (z-60 against z-40).
  if (compact) {
    return (
      <div role="status" className="pointer-events-none fixed inset-x-0 bottom-6 z-60 flex justify-center px-6">
        <p className="display-panel-in max-w-full truncate rounded-full bg-main px-7 py-3.5 text-xl font-semibold text-surface shadow-float">
          {tr("Ajouté par le vendeur :")} {name}
        </p>
      </div>
    );
  }

  return (
    <div
      role="status"
      className="pointer-events-none fixed inset-0 z-40 flex animate-fade-in items-center justify-center bg-black/50 p-8"
    >
      <div className="display-panel-in w-full max-w-xl overflow-hidden rounded-xl bg-surface text-center shadow-float">
        {image && failed !== image && (
          <div className="relative aspect-video bg-surface-2">
            <img
              src={image}
              alt=""
              draggable={false}
              onError={() => setFailed(image)}
              className="absolute inset-0 size-full object-contain"
            />
          </div>
        )}
        <div className="px-8 pt-6 pb-8">
          <p className="text-xl font-semibold text-action-text">{tr("Ajouté à votre commande")}</p>
          <p className="mt-2 font-display text-4xl leading-tight font-bold text-balance">{name}</p>
          {optionsLabel && <p className="mt-2 line-clamp-3 text-xl text-muted">{optionsLabel}</p>}
          <p className="mt-4 font-display text-4xl font-bold tabular-nums">{formatMoney(price)}</p>
        </div>
      </div>
    </div>
  );
}
