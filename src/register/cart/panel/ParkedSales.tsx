import { RotateCcw } from "lucide-react";
import { useStore } from "zustand";
import { trPlural } from "@/i18n";
import { POSButton } from "@/ui/kit";
import { parkedSalesStore, resumeParkedSale } from "../../editing/parkedSales";

/** The sales that were set aside, while the register is free for one of them. */
export function ParkedSales() {
  const sales = useStore(parkedSalesStore, (state) => state.sales);

  return sales.map((parked) => (
    <div key={parked.sale.id} className="px-3 pt-3">
      <POSButton variant="secondary" className="w-full" onClick={() => resumeParkedSale(parked)}>
        <RotateCcw aria-hidden size={18} className="shrink-0" />
        {trPlural(
          parked.sale.items.reduce((sum, { quantity }) => sum + quantity, 0),
          "Reprendre la vente : {{n}} article",
          "Reprendre la vente : {{n}} articles",
        )}
      </POSButton>
    </div>
  ));
}
