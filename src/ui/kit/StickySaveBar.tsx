import { Save, Undo2 } from "lucide-react";
import { type RefObject, useEffect, useRef, useState } from "react";
import { tr } from "@/i18n";
import { keepAim } from "../keyboard/strayPresses";
import { cn } from "./cn";
import { POSButton } from "./POSButton";

/** Whoever presses one switch after the other is faster. */
const REST_MS = 700;

/**
 * For what comes over the controls of a page by itself, such as the bar that saves: it comes once nobody has pressed
 * one of them for a moment, and stays. Else it takes the next press, which was meant for what it covers.
 */
export function useHandAtRest(cover: RefObject<Element | null>): boolean {
  const [isAtRest, setAtRest] = useState(false);

  useEffect(() => {
    const page = cover.current?.closest("main") ?? document.body;
    if (isAtRest) return;
    let timer: ReturnType<typeof setTimeout> | undefined;

    const wait = () => {
      clearTimeout(timer);

      timer = setTimeout(() => {
        keepAim(page);
        setAtRest(true);
      }, REST_MS);
    };

    wait();
    page.addEventListener("pointerdown", wait);

    return () => {
      clearTimeout(timer);
      page.removeEventListener("pointerdown", wait);
    };
  }, [cover, isAtRest]);

  return isAtRest;
}

export interface StickySaveBarProps {
  dirty: boolean;
  saving: boolean;
  onSave: () => void;
  onReset?: () => void;
  canSave?: boolean;
}

export function StickySaveBar(props: StickySaveBarProps) {
  return props.dirty || props.saving ? <SaveBar {...props} /> : null;
}

function SaveBar({ saving, onSave, onReset, canSave = true }: StickySaveBarProps) {
  const bar = useRef<HTMLElement>(null);
  const isAtRest = useHandAtRest(bar);
  const label = tr("Modifications non enregistrées");

  return (
    <section
      ref={bar}
      aria-label={label}
      className={cn(
        // Above the room that the page leaves at its end for what floats there: that room counts for what sticks, too.
        "sticky bottom-4 z-30 mx-auto mt-6 flex w-full max-w-3xl flex-wrap items-center justify-between gap-3 rounded-lg border border-border bg-surface/95 p-3 shadow-float backdrop-blur-md",
        isAtRest ? "animate-scale-in" : "invisible",
      )}
    >
      <p className="px-2 text-sm font-semibold text-warning">{label}</p>
      <div className="ms-auto flex flex-wrap items-center justify-end gap-2">
        {onReset && (
          <POSButton variant="ghost" disabled={saving} onClick={onReset}>
            <Undo2 aria-hidden size={18} />
            {tr("Annuler")}
          </POSButton>
        )}
        <POSButton variant="action" disabled={saving || !canSave} onClick={onSave}>
          <Save aria-hidden size={18} />
          {saving ? tr("Enregistrement...") : tr("Enregistrer")}
        </POSButton>
      </div>
    </section>
  );
}
