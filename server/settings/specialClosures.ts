import type { Store } from "../kernel/store";

/** A day on which the restaurant stays closed although its week says otherwise. */
interface SpecialClosure {
  date: string;
  reason: string;
}

const NAME = "special-closures";

export const specialClosures = (store: Store, restaurantId: string): SpecialClosure[] =>
  store.setting<SpecialClosure[]>(restaurantId, NAME, []);

export const saveSpecialClosures = (
  store: Store,
  restaurantId: string,
  closures: readonly SpecialClosure[],
): SpecialClosure[] =>
  store.saveSetting(
    restaurantId,
    NAME,
    [...closures].sort((a, b) => (a.date < b.date ? -1 : 1)),
  );
