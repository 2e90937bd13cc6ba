import { ChevronRight } from "lucide-react";
import { aboutOrder } from "@/core/orders/texts/aboutOrder";
import { guestsAt, isTableHeld } from "@/kitchen/table/tableSends";
import { owedText } from "@/payments/credits/owedText";
import { useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";

/** The guests of this table have ordered at another device too, and pay that apart. */
export function OrderedElsewhereBanner({ tableId }: { tableId: string }) {
  const owed = useOwedElsewhere().filter((table) => table.tableId === tableId);
  // What is on its way from here may be known before its answer has come.
  if (owed.length === 0 || isTableHeld(guestsAt(tableId))) return null;

  return owed.map((table) => (
    <a
      key={table.orders[0]?.id}
      href={`#${aboutOrder(table.orders[0]?.id ?? "").link}`}
      className="focus-halo flex min-h-11 items-center gap-3 rounded-md bg-warning-solid/15 px-3 text-sm font-semibold text-warning"
    >
      <span className="min-w-0 flex-1">{owedText(table)}</span>
      <ChevronRight aria-hidden size={18} className="rtl:-scale-x-100" />
    </a>
  ));
}
