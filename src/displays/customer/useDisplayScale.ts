import { useLayoutEffect } from "react";

/** A page of 1,600 units of width and height is shown as it is; a larger one grows, and a phone's is drawn smaller. */
const scaleOf = (width: number, height: number): number =>
  Math.min(2, Math.max(Math.min(1, width / 560), (0.8 * width + height) / 1600));

/**
 * The customer's screen is read from two metres: everything on it, the register's own tiles and dialogs included,
 * grows with the window.
 */
export function useDisplayScale(): void {
  useLayoutEffect(() => {
    const { style, classList } = document.documentElement;

    const fit = () => {
      const scale = scaleOf(globalThis.innerWidth, globalThis.innerHeight);
      style.setProperty("--display-scale", scale.toFixed(3));
      // For parts of the screen's height: `vh` is enlarged with the page in some browsers, and not in others.
      style.setProperty("--display-height", `${globalThis.innerHeight / scale}px`);
    };

    fit();
    classList.add("customer-display");
    globalThis.addEventListener("resize", fit);

    return () => {
      globalThis.removeEventListener("resize", fit);
      classList.remove("customer-display");
      style.removeProperty("--display-scale");
      style.removeProperty("--display-height");
    };
  }, []);
}
