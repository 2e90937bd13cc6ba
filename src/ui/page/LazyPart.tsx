import type { LazyComponent } from "./lazyComponent";
import { useLazyComponent } from "./useLazyComponent";

/** Something that a screen can do without: it appears once its code is there. */
export function LazyPart({ component }: { component: LazyComponent }) {
  const { component: Part } = useLazyComponent(component);
  return Part ? <Part /> : null;
}
