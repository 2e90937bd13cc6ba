import { BellRing, ChefHat, Clock, HandCoins, type LucideIcon } from "lucide-react";
import { classifyOrders } from "@/core/orders/classifyOrders";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";

/** One marker above the "Suivi" button: how many orders stand at a stage. */
export interface OrderIndicator {
  key: string;
  count: number;
  title: string;
  tone: "warning" | "info" | "success";
  icon: LucideIcon;
}

const MAX_INDICATORS = 3;

/** The kitchen's stages first; orders to be paid only where they leave room. */
export function buildOrderIndicators(orders: readonly Order[]): OrderIndicator[] {
  const { awaitingPayment, toPrepare, preparing, ready } = classifyOrders(orders);
  const indicators: OrderIndicator[] = [
    { key: "to-prepare", count: toPrepare.length, title: tr("A preparer"), tone: "warning", icon: Clock },
    { key: "preparing", count: preparing.length, title: tr("En preparation"), tone: "info", icon: ChefHat },
    { key: "ready", count: ready.length, title: tr("Pret"), tone: "success", icon: BellRing },
    { key: "awaiting", count: awaitingPayment.length, title: tr("A encaisser"), tone: "warning", icon: HandCoins },
  ];

  return indicators.filter(({ count }) => count > 0).slice(0, MAX_INDICATORS);
}
