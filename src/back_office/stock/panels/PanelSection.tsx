/*
 * Wraps part of a panel under a heading button that keeps its own open state and renders the
 * children only while open, so closing unmounts them and drops their local state.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useState } from "react";
import { cn } from "@/ui/kit";

interface PanelSectionProps {
  title: string;
  /** How many settings of it are on. */
  count?: number;
  isOpenAtFirst?: boolean;
  children: ReactNode;
}

/** A part of a panel that opens and closes by its heading. */
export function PanelSection({ title, count = 0, isOpenAtFirst = false, children }: PanelSectionProps) {
  // isOpenAtFirst counts only at mounting. A later change of the prop neither opens nor closes the
  // section, so what the user chose stays.
  const [isOpen, setOpen] = useState(isOpenAtFirst);

  return (
    <section className="border-t border-border">
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
          className="focus-halo flex min-h-12 w-full items-center gap-2 rounded-sm text-start text-sm font-semibold text-main"
        >
          {title}
          {count > 0 && (
            <span className="rounded-full bg-action/12 px-1.5 text-xs text-action-text tabular-nums">{count}</span>
          )}
          <ChevronDown
            aria-hidden
            size={18}
            className={cn("ms-auto text-muted transition-transform", isOpen && "rotate-180")}
          />
        </button>
      </h3>
      {isOpen && <div className="flex flex-col gap-3 pb-4">{children}</div>}
    </section>
  );
}
