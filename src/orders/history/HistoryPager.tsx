import { ChevronLeft, ChevronRight } from "lucide-react";
import { tr, trPlural } from "@/i18n";
import { cn, ds, SegmentButton } from "@/ui/kit";
import { pageNumbers } from "./historyFilters";

interface HistoryPagerProps {
  page: number;
  totalPages: number;
  total: number;
  onOpen: (page: number) => void;
}

export function HistoryPager({ page, totalPages, total, onOpen }: HistoryPagerProps) {
  if (totalPages <= 1) return null;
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
    <nav
      aria-label={tr("Page")}
      className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 text-sm text-muted"
    >
      <p className="tabular-nums">
        {tr("Page")} {page} / {totalPages} — {trPlural(total, "{{n}} commande", "{{n}} commandes")}
      </p>
      <div className="flex items-center">
        {step(tr("Page précédente"), page - 1, ChevronLeft)}
        {pageNumbers(page, totalPages).map((each) => (
          <SegmentButton
            key={each}
            active={each === page}
            aria-current={each === page ? "page" : undefined}
            onClick={() => onOpen(each)}
            className={cn("h-11 min-w-11 px-2 text-sm tabular-nums")}
          >
            {each}
          </SegmentButton>
        ))}
        {step(tr("Page suivante"), page + 1, ChevronRight)}
      </div>
    </nav>
  );
}
