/*
 * Plays the welcome slides in a loop beside the title and the invitation, and falls back to words
 * alone when no slide can be shown. useSlides holds the turn and the addresses that failed: a
 * picture's turn ends by timer, a video's by its ended event, and both move on through
 * nextSlideIndex. useLeaving receives the current address and gives back the one on its way out,
 * which is drawn under the current slide during the fade. A slide that fails to load is dropped
 * from the list, and the slide that moves into its place shows at once.
 */
import { UtensilsCrossed } from "lucide-react";
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { useLeaving } from "../useLeaving";
import { type AttractContent, type AttractSlide, isVideoSource, nextSlideIndex } from "./attractContent";
import { SlideMedia } from "./SlideMedia";

/**
 * Holds for pictures only; a video stays until it ends.
 */
const IMAGE_MS = 8000;
/**
 * How long useLeaving is asked to hold on to the previous slide.
 */
const FADE_MS = 800;

interface AttractSlideshowProps {
  content: AttractContent | undefined;
  restaurantName: string | undefined;
}

/** The slides that can be shown, and the one whose turn it is. */
function useSlides(slides: readonly AttractSlide[]) {
  // Failures are kept by address, so a source listed twice goes out in both places. The list is
  // not emptied while the component stays mounted, even when new slides arrive.
  const [failed, setFailed] = useState<readonly string[]>([]);
  const [index, setIndex] = useState(0);
  const playing = useMemo(() => slides.filter(({ src }) => !failed.includes(src)), [slides, failed]);
  const count = playing.length;
  // The index can point past the end after a drop, so it is wrapped here. With a, b, c and index
  // 1, losing b leaves a, c and shows c; with index 2, losing c leaves two slides and 2 % 2 shows
  // a. The check for 0 avoids NaN.
  const position = count > 0 ? index % count : 0;
  const current = playing[position];
  const kind = current?.kind;
  useEffect(() => {
    // A lone slide has nowhere to go, and a video calls advance by itself.
    if (count < 2 || kind !== "image") return undefined;
    const turn = setTimeout(() => setIndex((shown) => nextSlideIndex(shown, count)), IMAGE_MS);
    // Runs whenever the index, count or kind changes, so the picture that follows gets its full
    // eight seconds and not the rest of an old timer.
    return () => clearTimeout(turn);
  }, [index, count, kind]);

  // Fetched during the turn before, so that it fades in whole.
  const next = playing[nextSlideIndex(position, Math.max(1, count))];
  // Only pictures are fetched ahead. With a single slide, next is that same slide; with none it is
  // undefined and nothing is fetched.
  useEffect(() => {
    if (next?.kind === "image") new Image().src = next.src;
  }, [next]);

  return {
    playing,
    position,
    current,
    advance: () => setIndex((shown) => nextSlideIndex(shown, count)),
    dropCurrent: () => current && setFailed((sources) => [...sources, current.src]),
  };
}

/** What invites people to the counter while nobody orders. */
export function AttractSlideshow({ content, restaurantName }: AttractSlideshowProps) {
  const slides = content?.slides;
  // The memo keeps one and the same empty array while there are no slides; a new one on each
  // render would make useSlides filter again every time.
  const { playing, position, current, advance, dropCurrent } = useSlides(useMemo(() => slides ?? [], [slides]));
  const leaving = useLeaving(current?.src, FADE_MS);
  const title =
    content?.title ?? (restaurantName ? tr("Bienvenue chez {{p0}}", { p0: restaurantName }) : tr("Bienvenue"));
  const invitation = tr("Votre commande s'affichera ici");
  const logo = content?.logo;

  // Reached before any content has arrived, with an empty list, and once the last slide has
  // failed.
  if (!current) {
    return (
      <section
        className={cn(
          "flex min-h-0 flex-1 flex-col items-center justify-center bg-background px-10 text-center",
          !content && "display-late",
        )}
      >
        {logo ? (
          <img src={logo} alt="" draggable={false} className="h-44 max-w-[60%] object-contain" />
        ) : (
          <span
            aria-hidden
            className="flex size-36 items-center justify-center rounded-full bg-action/15 text-action-text"
          >
            <UtensilsCrossed className="size-16" strokeWidth={1.6} />
          </span>
        )}
        <h1 className="mt-10 font-display text-7xl leading-[1.1] font-bold text-balance">{title}</h1>
        <p className="mt-5 max-w-4xl text-3xl text-balance text-muted">{content?.subtitle ?? invitation}</p>
      </section>
    );
  }

  // useLeaving returns only an address, so the kind is read from it again. Without the comparison
  // to current.src, the same address could be drawn twice under one React key.
  const before: AttractSlide | undefined =
    leaving && leaving !== current.src ? { kind: isVideoSource(leaving) ? "video" : "image", src: leaving } : undefined;
  // Used for both the blurred backdrop and the sharp slide. The leaving slide comes first, so the
  // current one is painted over it, and the key by address lets a slide keep its element when it
  // turns from current to leaving, so a video is not loaded anew.
  const layers = (draw: (slide: AttractSlide, isCurrent: boolean) => ReactNode) =>
    (before ? [before, current] : [current]).map((slide) => (
      <div key={slide.src} data-leaving={slide === before || undefined} className="display-slide absolute inset-0">
        {draw(slide, slide === current)}
      </div>
    ));

  // A looping video fires no ended event, so the sharp slide loops only when it is alone. The
  // callbacks go to the current slide only: one that is fading out can neither advance the show
  // nor drop its successor.
  return (
    <section className="relative min-h-0 flex-1 overflow-hidden bg-black text-white">
      <div aria-hidden className="absolute inset-0 opacity-60">
        {layers((slide) => (
          <SlideMedia slide={slide} loop className="size-full scale-125 object-cover blur-3xl" />
        ))}
      </div>
      <div className="absolute inset-0 bg-black/40" />
      <div className="relative grid size-full landscape:grid-cols-2 portrait:grid-rows-[1.1fr_1fr]">
        <div className="relative m-8 [container-type:size] landscape:me-4 portrait:mb-2">
          {layers((slide, isCurrent) => (
            <SlideMedia
              slide={slide}
              whole
              loop={playing.length === 1}
              {...(isCurrent ? { onEnded: advance, onError: dropCurrent } : {})}
            />
          ))}
        </div>
        <div className="flex min-w-0 flex-col items-center justify-center gap-6 p-8 text-center landscape:items-start landscape:ps-6 landscape:pe-12 landscape:ltr:text-left landscape:rtl:text-right">
          {logo && <img src={logo} alt="" draggable={false} className="h-28 max-w-full object-contain" />}
          <h1 className="max-w-full font-display text-7xl leading-[1.05] font-bold text-balance break-words">
            {title}
          </h1>
          {content?.subtitle && <p className="text-3xl leading-snug text-balance">{content.subtitle}</p>}
          <p className="mt-2 rounded-full border border-white/50 bg-black/30 px-7 py-3 text-xl font-semibold">
            {invitation}
          </p>
        </div>
      </div>
      {playing.length > 1 && (
        <div aria-hidden className="absolute inset-x-0 bottom-5 flex justify-center gap-2.5">
          {playing.map(({ src }, index) => (
            <span
              key={`${index}:${src}`}
              className={cn(
                "h-2.5 rounded-full transition-[width,background-color] duration-500",
                index === position ? "w-9 bg-white" : "w-2.5 bg-white/45",
              )}
            />
          ))}
        </div>
      )}
    </section>
  );
}
