import { tr, trPlural } from "@/i18n";
import { SegmentButton } from "@/ui/kit";
import { PageSteps } from "@/ui/tables/PageSteps";
import { pageNumbers } from "./historyFilters";

interface HistoryPagerProps {
  page: number;
  totalPages: number;
  /** Undefined while the server does not say. */
  total: number | undefined;
  onOpen: (page: number) => void;
}

export function HistoryPager({ page, totalPages, total, onOpen }: HistoryPagerProps) {
  if (totalPages <= 1) return null;

  return (
    <nav
      aria-label={tr("Page")}
      className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 text-sm text-muted"
    >
      <p className="tabular-nums">
        {tr("Page")} {page} / {totalPages}
        {total !== undefined && ` — ${trPlural(total, "{{n}} commande", "{{n}} commandes")}`}
      </p>
      <div className="flex items-center">
        <PageSteps page={page} totalPages={totalPages} onOpen={onOpen}>
          {pageNumbers(page, totalPages).map((each) => (
            <SegmentButton
              key={each}
              active={each === page}
              aria-current={each === page ? "page" : undefined}
              onClick={() => onOpen(each)}
              className="h-11 min-w-11 px-2 text-sm tabular-nums"
            >
              {each}
            </SegmentButton>
          ))}
        </PageSteps>
      </div>
    </nav>
  );
}
