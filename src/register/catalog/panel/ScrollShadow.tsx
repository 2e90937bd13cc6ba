import { ChevronLeft, ChevronRight } from "lucide-react";
import { type ReactNode, useRef } from "react";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { useScrollEdges } from "./useScrollEdges";

interface ScrollShadowProps {
  children: ReactNode;
  className?: string;
}

const STEP_PX = 160;

const SIDES = {
  left: "left-0 bg-linear-to-r",
  right: "right-0 bg-linear-to-l",
  top: "top-0 bg-linear-to-b",
  bottom: "bottom-0 bg-linear-to-t",
} as const;

/** Says that the content goes on beyond an edge. */
export function EdgeFade({ side, isShown }: { side: keyof typeof SIDES; isShown: boolean }) {
  const isVertical = side === "top" || side === "bottom";

  return (
    <span
      aria-hidden
      className={cn(
        "pointer-events-none absolute from-background to-transparent",
        isVertical ? "inset-x-0 h-8" : "inset-y-0 w-16",
        SIDES[side],
        !isShown && "hidden",
      )}
    />
  );
}

/** One line that scrolls sideways, with a button for each side that holds more. */
export function ScrollShadowRow({ children, className }: ScrollShadowProps) {
  const [watch, edges] = useScrollEdges("x");
  const frame = useRef<HTMLDivElement>(null);

  const arrow = (side: "left" | "right", isShown: boolean) => {
    const Icon = side === "left" ? ChevronLeft : ChevronRight;

    return (
      <button
        type="button"
        aria-label={side === "left" ? tr("Défiler vers la gauche") : tr("Défiler vers la droite")}
        onClick={() =>
          frame.current
            ?.querySelector("[data-scroller]")
            ?.scrollBy({ left: side === "left" ? -STEP_PX : STEP_PX, behavior: "smooth" })
        }
        className={cn(
          "focus-halo absolute inset-y-0 my-auto flex size-11 items-center justify-center rounded-full",
          side === "left" ? "left-0" : "right-0",
          !isShown && "invisible",
        )}
      >
        {/* On a ground of its own: over a name it would be read as one of its letters. */}
        <span className="flex size-8 items-center justify-center rounded-full border border-border bg-surface text-main shadow-sm">
          <Icon aria-hidden size={18} />
        </span>
      </button>
    );
  };

  return (
    <div ref={frame} className="relative min-w-0">
      <div
        ref={watch}
        data-scroller
        className={cn("flex scrollbar-none overflow-x-auto overscroll-contain", className)}
      >
        {children}
      </div>
      <EdgeFade side="left" isShown={edges.before} />
      <EdgeFade side="right" isShown={edges.after} />
      {arrow("left", edges.before)}
      {arrow("right", edges.after)}
    </div>
  );
}

export function ScrollShadowColumn({ children, className }: ScrollShadowProps) {
  const [watch, edges] = useScrollEdges("y");

  return (
    <div className="relative flex min-h-0 flex-col">
      <div ref={watch} className={cn("scrollbar-none min-h-0 overflow-y-auto overscroll-contain", className)}>
        {children}
      </div>
      <EdgeFade side="top" isShown={edges.before} />
      <EdgeFade side="bottom" isShown={edges.after} />
    </div>
  );
}
