import { Check, Gift } from "lucide-react";
import { customerLocale, customerTranslate } from "@/customers/i18n";
import { cn } from "@/ui/kit";

const ENGLISH_ENDINGS: Readonly<Record<number, string>> = { 1: "st", 2: "nd", 3: "rd" };

export function ordinalSuffix(n: number): string {
  if (!customerLocale().startsWith("en")) return "e";
  const isTeen = n % 100 >= 11 && n % 100 <= 13;
  return isTeen ? "th" : (ENGLISH_ENDINGS[n % 10] ?? "th");
}

/** A card with its first stamps, as the customer collects them. */
export function StampCardPreview({ count, rewardName }: { count: number; rewardName: string | null }) {
  const stamped = Math.min(3, count - 1);

  return (
    <div className="flex flex-col gap-3">
      <div
        role="img"
        aria-label={customerTranslate("Aperçu : carte de {{p0}} tampons", { p0: count })}
        className="flex flex-wrap gap-2"
      >
        {Array.from({ length: count }, (_, index) => {
          const look = () => {
            if (index === count - 1)
              return { className: "border-action-text bg-action text-action-foreground", mark: <Gift size={18} /> };
            if (index < stamped)
              return { className: "border-action-text bg-action/12 text-action-text", mark: <Check size={18} /> };
            return { className: "border-dashed border-border text-muted", mark: index + 1 };
          };

          const { className, mark } = look();

          return (
            <span
              key={index}
              className={cn(
                "flex size-10 items-center justify-center rounded-full border text-sm font-semibold tabular-nums",
                className,
              )}
            >
              {mark}
            </span>
          );
        })}
      </div>
      <p className="text-sm text-muted">
        {customerTranslate("Un tampon par commande payée. Le")} {count}
        <sup>{ordinalSuffix(count)}</sup> {customerTranslate("tampon débloque")}{" "}
        <strong className="text-main">{rewardName ?? customerTranslate("le produit choisi")}</strong>{" "}
        {customerTranslate("offert, à utiliser en caisse sur une prochaine commande.")}
      </p>
    </div>
  );
}
