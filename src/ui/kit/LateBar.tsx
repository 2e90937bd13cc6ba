import { type ReactNode, type RefObject, useEffect, useRef, useState } from "react";
import { keepAim } from "../keyboard/aim";
import { cn } from "./cn";

/** Whoever presses one switch after the other is faster. */
const REST_MS = 700;

/**
 * For what comes over the controls of a page by itself, such as the bar that saves: it comes once nobody has pressed
 * one of them for a moment, and stays. Else it takes the next press, which was meant for what it covers.
 */
function useHandAtRest(cover: RefObject<Element | null>): boolean {
  const [isAtRest, setAtRest] = useState(false);

  useEffect(() => {
    const page = cover.current?.closest("main") ?? document.body;
    if (isAtRest) return;

    let timer: ReturnType<typeof setTimeout> | undefined;

    const wait = () => {
      clearTimeout(timer);

      timer = setTimeout(() => {
        keepAim(page);
        setAtRest(true);
      }, REST_MS);
    };

    wait();
    page.addEventListener("pointerdown", wait);

    return () => {
      clearTimeout(timer);
      page.removeEventListener("pointerdown", wait);
    };
  }, [cover, isAtRest]);

  return isAtRest;
}

interface LateBarProps {
  label: string;
  className: string;
  /** How it comes. */
  entrance?: string;
  children: ReactNode;
}

/** A bar that floats over a page once something there is changed or selected. */
export function LateBar({ label, className, entrance, children }: LateBarProps) {
  const bar = useRef<HTMLElement>(null);
  const isAtRest = useHandAtRest(bar);

  return (
    <section ref={bar} aria-label={label} className={cn(className, isAtRest ? entrance : "invisible")}>
      {children}
    </section>
  );
}
