import { cn } from "@/ui/kit";
import { lineActionClass } from "./lineActionClass";
import { LINE_ICONS } from "./lineIcons";

export interface LineQuantityProps {
  quantity: number;
  /** What the buttons are called: the last one is taken out, one less, one more. */
  labels: readonly [remove: string, less: string, more: string];
  onLess: () => void;
  onMore: () => void;
}

// From the bin to the minus the colour changes at once: fading it would have every repeated tap painted eight times
// more.
const STEP = cn(lineActionClass(false), "transition-[background-color] text-main");

/** How many of a line there are, between the buttons that change it. */
export const LineQuantity = ({ quantity, labels: [remove, less, more], onLess, onMore }: LineQuantityProps) => (
  <div className="flex items-center">
    <button
      type="button"
      aria-label={quantity <= 1 ? remove : less}
      data-line-icon={quantity <= 1 ? LINE_ICONS.trash : LINE_ICONS.minus}
      onClick={onLess}
      className={cn(STEP, quantity <= 1 && "text-error")}
    />
    <span className="min-w-7 text-center text-xl leading-none font-bold tabular-nums">{quantity}</span>
    <button type="button" aria-label={more} data-line-icon={LINE_ICONS.plus} onClick={onMore} className={STEP} />
  </div>
);
