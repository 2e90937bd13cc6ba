import { useEffect, useState } from "react";
import type { LazyComponent } from "./lazyComponent";
import { useLazyComponent } from "./useLazyComponent";

/** Until then the network is the page's own. */
const PAGE_FIRST_MS = 1500;

interface LazyPartProps<Props extends object> {
  component: LazyComponent<Props>;
  props?: Props;
}

function Part<Props extends object>({ component, props }: LazyPartProps<Props>) {
  const { component: Loaded } = useLazyComponent(component);
  return Loaded ? <Loaded {...(props as Props)} /> : null;
}

/** Something that a screen can do without: its code is fetched after the page's, and it appears once that is there. */
export function LazyPart<Props extends object>({ component, props }: LazyPartProps<Props>) {
  const [isDue, setDue] = useState(() => component.getState().component !== undefined);
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), PAGE_FIRST_MS);
    return () => clearTimeout(timer);
  }, []);
  return isDue ? <Part component={component} {...(props ? { props } : {})} /> : null;
}
