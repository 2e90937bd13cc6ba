/*
 * Draws the page controls of a customer list and the line with the total. It keeps no state: a
 * press hands the wanted page to onChange, and the highlight moves once the parent passes the new
 * page back in. Pages count from 1, so the back button is disabled at page 1 and the forward
 * button from totalPages on.
 */
import { customerTranslate } from "@/customers/i18n";
import { POSButton } from "@/ui/kit";

/**
 * Caps the numbered buttons, which start at 1 whatever the current page is. With 12 pages they
 * read 1 to 5, and page 6 is reached with the forward button.
 */
const MOST_NUMBERS = 5;

interface CustomersPagerProps {
  total: number;
  page: number;
  totalPages: number;
  onChange: (page: number) => void;
}

export const CustomersPager = ({ total, page, totalPages, onChange }: CustomersPagerProps) => (
  <nav className="flex flex-wrap items-center gap-x-4 gap-y-2">
    <div className="flex flex-wrap gap-1">
      <POSButton
        variant="secondary"
        size="sm"
        disabled={page <= 1}
        onClick={() => onChange(page - 1)}
        className="min-w-11 tabular-nums"
      >
        {customerTranslate("Prec.")}
      </POSButton>
      {Array.from({ length: Math.min(totalPages, MOST_NUMBERS) }, (_, index) => index + 1).map((number) => (
        <POSButton
          key={number}
          variant={number === page ? "action" : "ghost"}
          size="sm"
          aria-current={number === page ? "page" : undefined}
          onClick={() => onChange(number)}
          className="min-w-11 tabular-nums"
        >
          {number}
        </POSButton>
      ))}
      <POSButton
        variant="secondary"
        size="sm"
        disabled={page >= totalPages}
        onClick={() => onChange(page + 1)}
        className="min-w-11 tabular-nums"
      >
        {customerTranslate("Suiv.")}
      </POSButton>
    </div>
    <p className="text-sm text-muted tabular-nums">
      {customerTranslate("{{p0}} client{{p1}}", { p0: total, p1: total > 1 ? "s" : "" })}
    </p>
  </nav>
);
