import { customerTranslate } from "@/customers/i18n";
import { cn, ds } from "@/ui/kit";

const MOST_NUMBERS = 5;
const button = cn(ds.button.base, ds.focusRing, "h-11 min-w-11 px-3 text-sm tabular-nums");

interface CustomersPagerProps {
  total: number;
  page: number;
  totalPages: number;
  onChange: (page: number) => void;
}

export const CustomersPager = ({ total, page, totalPages, onChange }: CustomersPagerProps) => (
  <nav className="flex flex-wrap items-center gap-x-4 gap-y-2">
    <div className="flex flex-wrap gap-1">
      <button
        type="button"
        disabled={page <= 1}
        onClick={() => onChange(page - 1)}
        className={cn(button, ds.button.secondary)}
      >
        {customerTranslate("Prec.")}
      </button>
      {Array.from({ length: Math.min(totalPages, MOST_NUMBERS) }, (_, index) => index + 1).map((number) => (
        <button
          key={number}
          type="button"
          aria-current={number === page ? "page" : undefined}
          onClick={() => onChange(number)}
          className={cn(button, number === page ? ds.button.action : ds.button.ghost)}
        >
          {number}
        </button>
      ))}
      <button
        type="button"
        disabled={page >= totalPages}
        onClick={() => onChange(page + 1)}
        className={cn(button, ds.button.secondary)}
      >
        {customerTranslate("Suiv.")}
      </button>
    </div>
    <p className="text-sm text-muted tabular-nums">
      {customerTranslate("{{p0}} client{{p1}}", { p0: total, p1: total > 1 ? "s" : "" })}
    </p>
  </nav>
);
