import { ChevronLeft, ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { tr } from "@/i18n";
import { ds } from "../kit";

interface PageStepsProps {
  page: number;
  totalPages: number;
  onOpen: (page: number) => void;
  children: ReactNode;
}

/** The ways to the page before and to the page after, around what says or chooses the page. */
export function PageSteps({ page, totalPages, onOpen, children }: PageStepsProps) {
  const step = (label: string, wanted: number, Icon: typeof ChevronLeft) => (
    <button
      type="button"
      aria-label={label}
      disabled={wanted < 1 || wanted > totalPages}
      onClick={() => onOpen(wanted)}
      className={ds.iconButton}
    >
      <Icon aria-hidden size={20} className="rtl:-scale-x-100" />
    </button>
  );

  return (
    <>
      {step(tr("Page précédente"), page - 1, ChevronLeft)}
      {children}
      {step(tr("Page suivante"), page + 1, ChevronRight)}
    </>
  );
}
