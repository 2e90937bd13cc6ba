import type { ServiceMode } from "@/core/orders/order";

const SERVICE_MODE_ORDER: readonly ServiceMode[] = ["DINE_IN", "TAKEAWAY", "DELIVERY"];

const SERVICE_TYPE_MODES: Readonly<Record<string, readonly ServiceMode[]>> = {
  dine_in: ["DINE_IN"],
  takeaway: ["TAKEAWAY"],
  counter: ["DINE_IN", "TAKEAWAY"],
  delivery: ["DELIVERY"],
};

/** How orders can be taken in this restaurant, in the order in which they are offered. Never empty. */
export function availableServiceModes(
  serviceTypes: readonly string[] | null | undefined,
  hasDelivery: boolean,
): ServiceMode[] {
  const known = (serviceTypes ?? []).filter((type) => Object.hasOwn(SERVICE_TYPE_MODES, type));
  const offered = known.length > 0 ? known.flatMap((type) => SERVICE_TYPE_MODES[type] ?? []) : SERVICE_MODE_ORDER;
  const modes = SERVICE_MODE_ORDER.filter((mode) => offered.includes(mode) && (mode !== "DELIVERY" || hasDelivery));
  return modes.length > 0 ? modes : ["DINE_IN"];
}

export const coerceServiceMode = (mode: ServiceMode, available: readonly ServiceMode[]): ServiceMode =>
  available.includes(mode) ? mode : (available[0] ?? "DINE_IN");
