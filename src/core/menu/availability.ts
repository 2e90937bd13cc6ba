import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";
import type { ProductStock } from "./menu";

export type AvailabilityStatus = "available" | "out_of_stock" | "temporary_unavailable" | "disabled";

/** What availability reads of a product. */
export interface Stocked {
  active?: boolean;
  stock?: Partial<ProductStock> | null | undefined;
}

/**
 * A shortage with an end is over by itself; an end that cannot be read never keeps a product off sale. Few products
 * have one: only they ask for the time.
 */
const isStillShort = (until: string | null | undefined, now = currentTime()): boolean =>
  !until || Date.parse(until) > now.getTime();

export function getAvailabilityStatus({ active, stock }: Stocked, now?: Date): AvailabilityStatus {
  if (active === false) return "disabled";
  if (!stock) return "available";
  if (typeof stock.quantity === "number" && stock.quantity <= 0) return "out_of_stock";

  return stock.isAvailable === false && isStillShort(stock.temporaryUnavailableUntil, now)
    ? "temporary_unavailable"
    : "available";
}

export const isProductAvailable = (product: Stocked, now?: Date): boolean =>
  getAvailabilityStatus(product, now) === "available";

export function availabilityLabel(status: AvailabilityStatus): string {
  if (status === "temporary_unavailable") return tr("Rupture temporaire");
  if (status === "out_of_stock") return tr("Rupture");
  return status === "disabled" ? tr("Indisponible") : tr("Disponible");
}

/** Why something was taken off sale by hand: without an end that is no temporary shortage. */
export const saleStopLabel = (until: string | null | undefined): string =>
  until ? tr("Rupture temporaire") : tr("Rupture");

/** The moment as a local date-and-time field holds it; empty when it is no date. */
export function toDatetimeLocalValue(iso: string | null | undefined): string {
  const date = new Date(iso ?? "");
  if (Number.isNaN(date.getTime())) return "";
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 16);
}
