import type { KitchenZones } from "@/printing/model/kitchenOrder";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { zonesOfToday } from "./kitchenPlanner";

/** The zones by which the last ticket of each order came out that this page has printed. */
const zonesThen = new Map<string, KitchenZones>();

export const noteCooks = (orderId: string, zones: KitchenZones): void => {
  zonesThen.set(orderId, zones);
};

/**
 * Who has the dishes of an order, when somebody has given dishes to other cooks since. A zone prints as it does today:
 * its former printer may be broken.
 */
export function formerCooksOf(orderId: string): KitchenZones | undefined {
  const then = zonesThen.get(orderId);
  if (!then) return undefined;
  const today = zonesOfToday();
  const isPaused = ({ id, enabled }: KitchenPrinterRoute) =>
    enabled && today.kitchenPrinterRoutes.some((now) => now.id === id && !now.enabled);

  // It prints nothing, and mostly because its printer is broken or nobody is there.
  if (then.kitchenPrinterRoutes.some(isPaused)) return undefined;

  const isOfStation = today.kitchenPrinterRoutes.some(
    ({ enabled, printerPath }) => enabled && printerPath === then.printerKitchen,
  );

  // Where the kitchen's printer has become a station's, whoever stands there has the dishes.
  const printerKitchen = then.printerKitchen && (isOfStation ? then.printerKitchen : today.printerKitchen);
  if (then.printerKitchen && !printerKitchen) return undefined;

  const kitchenPrinterRoutes = then.kitchenPrinterRoutes.map((zone) => {
    const { enabled, allMenu, categoryIds, productIds, excludedProductIds, serviceModes } = zone;
    const now = today.kitchenPrinterRoutes.find(({ id }) => id === zone.id) ?? zone;
    return { ...now, enabled, allMenu, categoryIds, productIds, excludedProductIds, serviceModes };
  });

  const isAsToday = JSON.stringify(kitchenPrinterRoutes) === JSON.stringify(today.kitchenPrinterRoutes);
  return isAsToday ? undefined : { ...today, printerKitchen, kitchenPrinterRoutes };
}
