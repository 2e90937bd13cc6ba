import { formatAmount, trPlural } from "@/i18n";
import { cn } from "@/ui/kit";
import type { PaymentMethodTotals } from "../data/statsService";
import { getPaymentMethodColor } from "./colors";

/**
 * Also those by which more was given back than taken, as by every credit note that is not used yet: without them the
 * others add up to more than the turnover.
 */
export const usedMethods = (paymentMethods: PaymentMethodTotals) =>
  Object.entries(paymentMethods)
    .filter(([, { total }]) => total !== 0)
    .sort(([, a], [, b]) => b.total - a.total);

interface PaymentRingProps {
  methods: ReturnType<typeof usedMethods>;
  totalRevenue: number;
  totalOrders: number;
  size: number;
  inner: number;
  outer: number;
}

/** The slices start at the top and go clockwise. The list beside it names them. Money given back has none. */
export function PaymentRing({ methods, totalRevenue, totalOrders, size, inner, outer }: PaymentRingProps) {
  const radius = (inner + outer) / 2;
  const length = 2 * Math.PI * radius;
  const slices = methods.filter(([, { total }]) => total > 0);
  const sum = slices.reduce((total, [, method]) => total + method.total, 0);
  const startOf = (index: number) =>
    (slices.slice(0, index).reduce((total, [, method]) => total + method.total, 0) / sum) * length;

  return (
    <div className="relative shrink-0" style={{ width: size, height: size }}>
      <svg aria-hidden viewBox={`0 0 ${size} ${size}`} className="size-full -rotate-90">
        {slices.map(([code, { total }], index) => {
          const part = (total / sum) * length;

          // A hair's breadth between two slices tells them apart without their colours.
          return (
            <circle
              key={code}
              cx={size / 2}
              cy={size / 2}
              r={radius}
              fill="none"
              stroke={getPaymentMethodColor(code)}
              strokeWidth={outer - inner}
              strokeDasharray={`${Math.max(part - 1.5, 0.5)} ${length}`}
              strokeDashoffset={-startOf(index)}
            />
          );
        })}
      </svg>
      <p className="absolute inset-0 flex flex-col items-center justify-center text-center">
        <strong className={cn("font-display font-bold tabular-nums", size < 200 ? "text-xs" : "text-base")}>
          {formatAmount(totalRevenue)}
        </strong>
        <span className={cn("text-muted", size < 200 ? "text-[10px]" : "text-xs")}>
          {trPlural(totalOrders, "{{n}} commande", "{{n}} commandes")}
        </span>
      </p>
    </div>
  );
}
