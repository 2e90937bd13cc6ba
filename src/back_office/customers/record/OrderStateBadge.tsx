import { customerTranslate } from "@/customers/i18n";
import type { CustomerOrder } from "@/customers/records";
import { cn, ds } from "@/ui/kit";
import { type CustomerOrderState, customerOrderState } from "./orderStats";

const STATES: Readonly<Record<CustomerOrderState, { text: () => string; tone: "success" | "warning" | "neutral" }>> = {
  paid: { text: () => customerTranslate("Payée"), tone: "success" },
  unpaid: { text: () => customerTranslate("Non payée"), tone: "warning" },
  refunded: { text: () => customerTranslate("Remboursée"), tone: "neutral" },
  cancelled: { text: () => customerTranslate("Annulée"), tone: "neutral" },
};

/** What became of an order's money: an amount alone reads as if it had been paid. */
export function OrderStateBadge({ order }: { order: CustomerOrder }) {
  const state = customerOrderState(order);
  if (!state) return null;
  const { text, tone } = STATES[state];
  return <span className={cn(ds.badge.base, ds.badge[tone], "py-0.5")}>{text()}</span>;
}
