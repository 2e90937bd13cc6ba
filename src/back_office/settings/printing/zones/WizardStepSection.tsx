/*
 * Lays out one numbered step of a settings page, with its heading, an optional hint and its
 * controls below. The number comes from the caller, so adding or moving a step means renumbering
 * the others by hand.
 */
import type { ReactNode } from "react";

/** A question with its number. */
export function WizardStepSection({
  number,
  title,
  hint,
  children,
}: {
  number: number;
  title: string;
  hint?: string;
  children: ReactNode;
}) {
  // The number is hidden from screen readers, which get the heading and the hint.
  return (
    <section className="flex flex-col gap-3">
      <header className="flex items-start gap-3">
        <span
          aria-hidden
          className="grid size-8 shrink-0 place-items-center rounded-full bg-action text-sm font-bold text-action-foreground"
        >
          {number}
        </span>
        <div className="min-w-0 pt-0.5">
          <h3 className="font-display text-lg leading-snug font-bold text-main">{title}</h3>
          {hint && <p className="mt-0.5 text-sm leading-relaxed text-muted">{hint}</p>}
        </div>
      </header>
      {children}
    </section>
  );
}
