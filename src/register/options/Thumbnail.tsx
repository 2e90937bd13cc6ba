import { cn } from "@/ui/kit";

/** A picture in a place of fixed size, or the first letter of what it would show. */
export const Thumbnail = ({ image, name, className }: { image: string | null; name: string; className: string }) => (
  <span
    className={cn(
      "flex shrink-0 items-center justify-center overflow-hidden rounded-sm bg-surface-2 font-display font-bold text-muted",
      className,
    )}
  >
    {image ? (
      <img src={image} alt="" decoding="async" draggable={false} className="size-full object-contain" />
    ) : (
      <span aria-hidden>{name.charAt(0).toUpperCase()}</span>
    )}
  </span>
);
