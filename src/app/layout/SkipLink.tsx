import type { RefObject } from "react";
import { useLocation } from "react-router";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";

/** What people came to a page for, where much stands before it: in the register, the dishes. */
const GOAL = "[data-skip-goal]";

function goOnFrom(place: HTMLElement): void {
  place.tabIndex = -1;
  // Kept, it would take the focus at every press beside a button.
  place.addEventListener("blur", () => place.removeAttribute("tabindex"), { once: true });
  place.focus();
}

/** The first stop of the Tab key on every page, and seen only then: past the header to what the page is about. */
export function SkipLink({ content }: { content: RefObject<HTMLElement | null> }) {
  const { pathname, search } = useLocation();

  return (
    <a
      href={`#${pathname}${search}`}
      onClick={(event) => {
        event.preventDefault();
        const place = content.current?.querySelector<HTMLElement>(GOAL) ?? content.current;
        if (place) goOnFrom(place);
      }}
      className={cn(
        ds.button.base,
        ds.button.action,
        "sr-only focus:not-sr-only focus:fixed focus:start-2 focus:top-2 focus:z-50 focus:inline-flex focus:h-12 focus:px-5",
      )}
    >
      {tr("Aller au contenu")}
    </a>
  );
}
