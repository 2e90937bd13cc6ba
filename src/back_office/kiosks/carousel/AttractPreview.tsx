import { resolveApiImageUrl } from "@/core/menu/imageUrl";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import type { KioskSlide } from "./kioskSlides";

interface AttractPreviewProps {
  slide: KioskSlide | undefined;
  restaurantName: string | undefined;
  buttonText: string;
}

/** A slide as the kiosk's welcome screen shows it. */
export function AttractPreview({ slide, restaurantName, buttonText }: AttractPreviewProps) {
  const picture = resolveApiImageUrl(slide?.image);

  return (
    <figure className="mx-auto w-full max-w-60">
      <div
        className={cn(
          "relative flex aspect-9/16 flex-col justify-between overflow-hidden rounded-lg bg-action p-4 text-center",
          picture ? "text-white" : "text-action-foreground",
        )}
      >
        {picture && (
          <>
            <img src={picture} alt="" className="absolute inset-0 size-full object-cover" />
            <span aria-hidden className="absolute inset-0 bg-linear-to-b from-black/35 to-black/60" />
          </>
        )}
        <p className="relative truncate text-sm font-semibold">{restaurantName || tr("Votre établissement")}</p>
        <div className="relative flex flex-col items-center gap-2 wrap-anywhere">
          {slide?.kicker && <p className="text-[11px] font-semibold tracking-[0.2em] uppercase">{slide.kicker}</p>}
          <p className="font-display text-2xl leading-tight font-bold">{slide?.title || tr("Votre titre")}</p>
          {slide?.text && <p className="text-sm">{slide.text}</p>}
          {slide?.meta && <p className="rounded-full bg-white/25 px-3 py-1 text-xs font-semibold">{slide.meta}</p>}
        </div>
        <p className="relative rounded-md bg-white px-3 py-2.5 text-sm font-bold text-varno-green-900">
          {buttonText || tr("Touchez pour commander")}
        </p>
      </div>
      <figcaption className="mt-2 text-center text-sm text-muted">{tr("Aperçu · écran d’accueil")}</figcaption>
    </figure>
  );
}
