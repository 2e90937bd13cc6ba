import { ChevronRight, Download, UserX } from "lucide-react";
import { formatCustomerAmount } from "@/customers/format";
import { customerTranslate } from "@/customers/i18n";
import type { Customer } from "@/customers/records";
import { cn, ds } from "@/ui/kit";
import { pointsToCashback } from "./cashback";
import { ConsentMark } from "./ConsentMark";
import { CUSTOMER_SEGMENTS, customerSegment } from "./segments";

/** Name, phone, orders, spent, balance: the head of the list is laid out alike. */
export const rowGrid =
  "grid flex-1 items-center gap-3 grid-cols-[2.75rem_minmax(0,1fr)_auto] @2xl:grid-cols-[2.75rem_minmax(0,1fr)_8rem_2.5rem_5.5rem_4.5rem]";
export const wideCell = "hidden @2xl:block";

export const customerInitial = (name: string): string => [...name.trim()][0]?.toUpperCase() ?? "?";

export const CustomerAvatar = ({ name, className }: { name: string; className?: string }) => (
  <span
    aria-hidden
    className={cn(
      "flex size-11 shrink-0 items-center justify-center rounded-full bg-action/12 font-display text-lg font-bold text-action-text",
      className,
    )}
  >
    {customerInitial(name)}
  </span>
);

const badge = "shrink-0 rounded-sm px-1.5 py-0.5 text-xs font-semibold";

interface CustomerRowProps {
  customer: Customer;
  isSelected: boolean;
  /** What 100 points are worth where balances are money. Undefined until that is known: a balance would change. */
  eurosPer100: number | null | undefined;
  canManagePrivacy: boolean;
  isExporting: boolean;
  onSelect: () => void;
  onExport: () => void;
  onAnonymize: () => void;
}

export function CustomerRow({
  customer,
  isSelected,
  eurosPer100,
  canManagePrivacy,
  isExporting,
  onSelect,
  onExport,
  onAnonymize,
}: CustomerRowProps) {
  const { name, email, phone, orderCount, totalSpent, loyaltyPoints, consentGiven, anonymizedAt } = customer;
  const segment = CUSTOMER_SEGMENTS.find(({ id }) => id === customerSegment(customer));
  const exportLabel = customerTranslate("Export RGPD");
  const anonymizeLabel = customerTranslate("Anonymiser (RGPD)");

  return (
    <li className={cn("flex items-center pe-2", isSelected ? "bg-action/8" : "can-hover:bg-surface-2")}>
      <button
        type="button"
        aria-pressed={isSelected}
        onClick={onSelect}
        className={cn(rowGrid, "focus-halo min-h-14 py-1 ps-3 text-start")}
      >
        <CustomerAvatar name={name} />
        <span className="min-w-0">
          <span className="flex items-center gap-1.5">
            <strong className="truncate">{name}</strong>
            <ConsentMark isGiven={consentGiven} />
          </span>
          <span className="flex items-center gap-1.5 text-sm text-muted">
            {segment && <span className={cn(badge, segment.badgeStyle)}>{segment.badge()}</span>}
            {anonymizedAt && <span className={cn(badge, ds.badge.error)}>{customerTranslate("Anonymise")}</span>}
            <span className="truncate">{email || customerTranslate("Pas d’email")}</span>
          </span>
        </span>
        <span dir="ltr" className={cn(wideCell, "text-sm tabular-nums")}>
          {phone || "—"}
        </span>
        <span className={cn(wideCell, "text-end tabular-nums")}>{orderCount}</span>
        <span className="text-end tabular-nums">
          <span className="block font-semibold whitespace-nowrap">{formatCustomerAmount(totalSpent)}</span>
          <span className="block text-xs text-muted @2xl:hidden">
            {customerTranslate("{{p0}} cmd{{p1}}", { p0: orderCount, p1: orderCount > 1 ? "s" : "" })}
          </span>
        </span>
        <span className={cn(wideCell, "text-end whitespace-nowrap tabular-nums")}>
          {eurosPer100 === null && (loyaltyPoints ?? 0)}
          {typeof eurosPer100 === "number" && formatCustomerAmount(pointsToCashback(loyaltyPoints, eurosPer100))}
        </span>
      </button>
      {canManagePrivacy && (
        <span className="flex w-22 shrink-0 max-sm:hidden">
          <button
            type="button"
            aria-label={`${exportLabel} : ${name}`}
            title={exportLabel}
            disabled={isExporting}
            onClick={onExport}
            className={ds.iconButton}
          >
            <Download aria-hidden size={18} />
          </button>
          {!anonymizedAt && (
            <button
              type="button"
              aria-label={`${anonymizeLabel} : ${name}`}
              title={anonymizeLabel}
              onClick={onAnonymize}
              className={cn(ds.iconButton, "can-hover:text-error")}
            >
              <UserX aria-hidden size={18} />
            </button>
          )}
        </span>
      )}
      <ChevronRight aria-hidden size={18} className="shrink-0 text-light rtl:-scale-x-100" />
    </li>
  );
}
