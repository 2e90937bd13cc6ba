import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import { uuid } from "@/core/lib/ids";
import { tr } from "@/i18n";

/** A picture with a few words on the kiosks' welcome screen. */
export interface KioskSlide {
  id: string;
  kicker: string;
  title: string;
  text: string;
  meta: string;
  image: string | null;
  enabled: boolean;
}

export interface KioskCarousel {
  slides: KioskSlide[];
  seconds: number;
}

export const KIOSK_SLIDE_FIELD_LIMITS = { kicker: 30, title: 60, text: 140, meta: 40 } as const;
export const KIOSK_SLIDE_SECONDS = [3, 4, 6, 8, 10, 15] as const;
export const MAX_KIOSK_SLIDES = 8;

/** A server may leave out a picture that is null, and wants it back. */
const wholeCarousel = ({ data }: { data: KioskCarousel }): KioskCarousel => ({
  ...data,
  slides: data.slides.map((slide) => ({ ...slide, image: slide.image ?? null })),
});

export const fetchKioskSlides = async (): Promise<KioskCarousel> =>
  wholeCarousel(await getClient().get("/api/admin/kiosk-slides"));
export const saveKioskSlides = async (carousel: KioskCarousel, before: KioskCarousel): Promise<KioskCarousel> =>
  wholeCarousel(await getClient().put("/api/admin/kiosk-slides", withStart(carousel, before)));

export const newKioskSlide = (): KioskSlide => ({
  id: uuid(),
  kicker: "",
  title: "",
  text: "",
  meta: "",
  image: null,
  enabled: true,
});

/** The fields keep their order: by it too a slide is compared with the saved one. */
export const trimSlide = (slide: KioskSlide): KioskSlide => ({
  ...slide,
  kicker: slide.kicker.trim(),
  title: slide.title.trim(),
  text: slide.text.trim(),
  meta: slide.meta.trim(),
});

export const validateKioskSlide = ({ title }: KioskSlide): string | undefined =>
  title.trim() === "" ? tr("Donne un titre à la diapositive.") : undefined;

export function validateKioskSlides(slides: readonly KioskSlide[]): string | undefined {
  if (slides.length > MAX_KIOSK_SLIDES)
    return tr("Un carrousel contient au plus {{p0}} diapositives.", { p0: MAX_KIOSK_SLIDES });
  return slides.map(validateKioskSlide).find(Boolean);
}

const isPlace = (slides: readonly KioskSlide[], index: number) => index >= 0 && index < slides.length;

export function moveSlide(slides: readonly KioskSlide[], from: number, to: number): readonly KioskSlide[] {
  const moved = slides[from];
  if (from === to || !moved || !isPlace(slides, to)) return slides;
  return slides.toSpliced(from, 1).toSpliced(to, 0, moved);
}

export const swapSlides = (slides: readonly KioskSlide[], index: number, offset: -1 | 1): readonly KioskSlide[] =>
  moveSlide(slides, index, index + offset);

export const upsertSlide = (slides: readonly KioskSlide[], slide: KioskSlide): readonly KioskSlide[] =>
  slides.some(({ id }) => id === slide.id)
    ? slides.map((known) => (known.id === slide.id ? slide : known))
    : [...slides, slide];

export const isCarouselDirty = (
  slides: readonly KioskSlide[],
  reference: readonly KioskSlide[],
  seconds: number,
  referenceSeconds: number,
): boolean => seconds !== referenceSeconds || JSON.stringify(slides) !== JSON.stringify(reference);

export const slideCaption = ({ kicker, meta }: KioskSlide): string =>
  [kicker, meta].filter((part) => part.trim() !== "").join(" · ");
