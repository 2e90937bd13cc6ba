import type { ReactNode, Ref } from "react";
import { ds } from "@/ui/kit";

interface ToSeeToSectionProps {
  ref?: Ref<HTMLElement>;
  title: string;
  hint: ReactNode;
  /** For all of its rows at once. */
  action: ReactNode;
  /** The rows. */
  children: ReactNode;
}

export const ToSeeToSection = ({ ref, title, hint, action, children }: ToSeeToSectionProps) => (
  <section ref={ref} aria-label={title}>
    <div className="flex flex-wrap items-center justify-between gap-3">
      <h3 className={ds.text.sectionTitle}>{title}</h3>
      {action}
    </div>
    {hint && <p className="mt-1 text-sm text-muted">{hint}</p>}
    <ul className="divide-y divide-border">{children}</ul>
  </section>
);
