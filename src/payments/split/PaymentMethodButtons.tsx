import type { ReactNode } from "react";
import { formatMoney } from "@/i18n";
import { useOfferedMethods } from "@/settings/device/useOfferedMethods";
import { cn, ds } from "@/ui/kit";
import { SPLIT_METHOD_ICONS, SPLIT_METHODS, type SplitMethod } from "./splitMethods";

export interface PaymentMethodButtonsProps {
  disabled?: boolean;
  isBlocked: (method: SplitMethod) => boolean;
  labelOf: (method: SplitMethod) => string;
  onPick: (method: SplitMethod) => void;
  methods?: readonly SplitMethod[];
  /** What a tap takes; a function where methods differ (meal vouchers have a cap). */
  amount?: number | ((method: SplitMethod) => number);
  /** Placed after the buttons. */
  extra?: ReactNode;
}

export function PaymentMethodButtons({
  disabled = false,
  isBlocked,
  labelOf,
  onPick,
  methods: possible = SPLIT_METHODS,
  amount,
  extra,
}: PaymentMethodButtonsProps) {
  const methods = useOfferedMethods(possible);

  return (
    <div className="grid grid-cols-2 gap-2">
      {methods.map((method) => {
        const Icon = SPLIT_METHOD_ICONS[method];
        const isDisabled = disabled || isBlocked(method);
        const value = typeof amount === "function" ? amount(method) : amount;
        const isWide = methods.length === 1 || (method === "CASH" && methods.length > 2);

        return (
          <button
            key={method}
            type="button"
            disabled={isDisabled}
            onClick={() => onPick(method)}
            className={cn(
              ds.button.base,
              ds.button.secondary,
              ds.focusRing,
              "min-h-14 min-w-0 p-2 max-md:min-h-12 max-md:py-1",
              isWide && "col-span-2",
            )}
          >
            <Icon aria-hidden size={20} className="shrink-0 text-action-text" />
            <span className="flex min-w-0 flex-col items-start text-start leading-tight">
              <span className="text-sm">{labelOf(method)}</span>
              {value !== undefined && !isDisabled && (
                <span className="text-xs font-medium text-muted tabular-nums">{formatMoney(value)}</span>
              )}
            </span>
          </button>
        );
      })}
      {extra}
    </div>
  );
}
