import { type ReactNode, useRef } from "react";
import { cn, useHandAtRest } from "@/ui/kit";

/** One of the bars that float over the foot of a list, one above the other. */
export function FloatingBar({ label, children }: { label: string; children: ReactNode }) {
  const bar = useRef<HTMLElement>(null);
  const isAtRest = useHandAtRest(bar);

  return (
    <section
      ref={bar}
      aria-label={label}
      className={cn(
        "flex flex-wrap items-center justify-center gap-2 rounded-lg border border-border bg-surface p-2 shadow-float",
        isAtRest ? "animate-rise-in" : "invisible",
      )}
    >
      {children}
    </section>
  );
}
