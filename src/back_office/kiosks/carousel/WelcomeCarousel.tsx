import { Plus } from "lucide-react";
import { useEffect, useEffectEvent, useId, useRef, useState } from "react";
import { useStore } from "zustand";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { ds, POSButton } from "@/ui/kit";
import { useUnsavedGuard } from "@/ui/unsaved";
import { AttractPreview } from "./AttractPreview";
import {
  fetchKioskSlides,
  isCarouselDirty,
  KIOSK_SLIDE_SECONDS,
  type KioskCarousel,
  type KioskSlide,
  MAX_KIOSK_SLIDES,
  moveSlide,
  newKioskSlide,
  saveKioskSlides,
  swapSlides,
  trimSlide,
  upsertSlide,
  validateKioskSlides,
} from "./kioskSlides";
import { SlideEditor } from "./SlideEditor";
import { SlideRow } from "./SlideRow";

/** What the kiosks show in turn while nobody orders. */
export function WelcomeCarousel({ buttonText = "" }: { buttonText?: string }) {
  const headingId = useId();
  const restaurantName = useStore(authStore, (state) => state.restaurantInfo?.name);
  const [reference, setReference] = useState<KioskCarousel>();
  const [slides, setSlides] = useState<readonly KioskSlide[]>([]);
  const [seconds, setSeconds] = useState(6);
  const [selectedId, setSelectedId] = useState<string>();
  const [edited, setEditedSlide] = useState<KioskSlide>();
  const [typed, setTyped] = useState<KioskSlide>();

  const setEdited = (slide: KioskSlide | undefined) => {
    setEditedSlide(slide);
    setTyped(undefined);
  };

  const [hasFailed, setFailed] = useState(false);
  const [isSaving, setSaving] = useState(false);
  const [dragged, setDragged] = useState<number>();

  const read = () =>
    fetchKioskSlides().then(
      (loaded) => {
        setReference(loaded);
        setSlides(loaded.slides);
        setSeconds(loaded.seconds);
        setSelectedId(loaded.slides[0]?.id);
      },
      () => setFailed(true),
    );
  const readFirst = useEffectEvent(read);
  useEffect(() => void readFirst(), []);

  const readAgain = () => {
    setFailed(false);
    void read();
  };

  const latest = useRef({ slides, seconds });
  useEffect(() => {
    latest.current = { slides, seconds };
  });
  const isDirty = reference !== undefined && isCarouselDirty(slides, reference.slides, seconds, reference.seconds);

  const save = async () => {
    // Whoever leaves with the form open means what stands in it too.
    const all = typed ? upsertSlide(slides, trimSlide(typed)) : slides;
    const fault = validateKioskSlides(all);

    if (fault) {
      toast(fault, "error");
      throw new Error(fault);
    }

    if (!reference) return;

    setSaving(true);

    try {
      const sent = { slides: [...all], seconds };
      const saved = await saveKioskSlides(sent, reference);
      // What was changed here meanwhile is not saved yet: it started from what was sent.
      const isCurrent = latest.current.slides === slides && latest.current.seconds === seconds;
      setReference(isCurrent ? saved : sent);
      if (isCurrent) {
        setSlides(saved.slides);
        setSeconds(saved.seconds);
      } else if (typed) setSlides((present) => upsertSlide(present, trimSlide(typed)));
      if (typed) setEdited(undefined);
      toast(tr("Carrousel enregistré"), "success");
    } catch (error) {
      toast(apiErrorMessage(error, tr("Impossible d’enregistrer le carrousel")), "error");
      throw error;
    } finally {
      setSaving(false);
    }
  };

  useUnsavedGuard(isDirty || (typed !== undefined && JSON.stringify(typed) !== JSON.stringify(edited)), save);

  if (hasFailed) {
    return (
      <p role="alert" className="text-sm">
        {tr("Impossible de charger le carrousel.")}{" "}
        <button
          type="button"
          onClick={readAgain}
          className="touch-target focus-halo relative rounded-sm font-semibold text-action-text underline"
        >
          {tr("Réessayer")}
        </button>
      </p>
    );
  }

  if (!reference) return <div aria-busy className="h-96 animate-pulse rounded-lg bg-surface-2" />;

  const shown = slides.find(({ id }) => id === selectedId) ?? slides.find(({ enabled }) => enabled);

  return (
    <section aria-labelledby={headingId} className="grid items-start gap-6 lg:grid-cols-[260px_1fr]">
      <AttractPreview slide={shown} restaurantName={restaurantName} buttonText={buttonText} />
      <div className="flex min-w-0 flex-col gap-3">
        <div className="flex flex-wrap items-center justify-between gap-3">
          <h2 id={headingId} className={ds.text.sectionTitle}>
            {tr("Carrousel d’accueil")}
          </h2>
          <label className="flex items-center gap-2 text-sm">
            {tr("Défilement")}
            <select value={seconds} onChange={({ target }) => setSeconds(Number(target.value))} className={ds.select}>
              {KIOSK_SLIDE_SECONDS.map((choice) => (
                <option key={choice} value={choice}>
                  {choice} s
                </option>
              ))}
            </select>
          </label>
        </div>
        {slides.length === 0 && !edited && (
          <p className="rounded-lg border border-dashed border-border p-8 text-center text-sm text-muted">
            {tr("Aucune diapositive : la borne affiche seulement son titre et ses images de fond.")}
          </p>
        )}
        <ol className="flex flex-col gap-2">
          {slides.map((slide, index) => (
            <SlideRow
              key={slide.id}
              slide={slide}
              isShown={slide.id === shown?.id}
              isDragged={index === dragged}
              isFirst={index === 0}
              isLast={index === slides.length - 1}
              onShow={() => setSelectedId(slide.id)}
              onMove={(offset) => setSlides(swapSlides(slides, index, offset))}
              onEdit={() => setEdited(slide)}
              onDelete={() => setSlides(slides.filter(({ id }) => id !== slide.id))}
              onToggle={() => setSlides(upsertSlide(slides, { ...slide, enabled: !slide.enabled }))}
              onDragStart={() => setDragged(index)}
              onDragEnd={() => setDragged(undefined)}
              onDrop={dragged === undefined ? undefined : () => setSlides(moveSlide(slides, dragged, index))}
            />
          ))}
        </ol>
        {edited ? (
          <SlideEditor
            key={edited.id}
            slide={edited}
            onTyping={setTyped}
            onCancel={() => setEdited(undefined)}
            onSubmit={(slide) => {
              setSlides((present) => upsertSlide(present, slide));
              setSelectedId(slide.id);
              setEdited(undefined);
            }}
          />
        ) : (
          <div className="flex flex-wrap justify-between gap-2">
            <POSButton
              variant="secondary"
              disabled={slides.length >= MAX_KIOSK_SLIDES}
              onClick={() => setEdited(newKioskSlide())}
            >
              <Plus aria-hidden size={18} />
              {tr("Ajouter un visuel")}
            </POSButton>
            <POSButton
              variant="action"
              disabled={!isDirty || isSaving}
              onClick={() => void save().catch(() => undefined)}
            >
              {isSaving ? tr("Enregistrement…") : tr("Enregistrer le carrousel")}
            </POSButton>
          </div>
        )}
      </div>
    </section>
  );
}
