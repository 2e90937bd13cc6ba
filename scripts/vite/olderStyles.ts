import type { Plugin } from "vite";

const COLOUR = /(--color-[\w-]+):#([\da-f]{6}|[\da-f]{3})\b/g;
/** What newer browsers get, behind the rule that gives the others the whole colour. */
const MIXED = /([^{}]*\{[^{}]*\})?(@supports \(color:color-mix\([^()]*\)\)\{([^{}]+\{[^{}]*\})\})/g;
const TINT = /color-mix\(in \w+, ?var\((--color-[\w-]+)\) (\d+)%, ?transparent\)/g;
const NARROW = /@container not \(min-width:[^()]*\)(\{(?:[^{}]+\{[^{}]*\})+\})/g;

const channels = (hex: string) =>
  (hex.length === 3 ? hex.replace(/./g, "$&$&") : hex).replace(/../g, (pair) => ` ${Number.parseInt(pair, 16)}`).trim();

/**
 * Chrome before 111 and Safari before 16.2 mix no colours: each tint (`bg-error/10`, `border-info/30`) would be the
 * whole colour, and hide a text of the same one. They get it from the colour's channels (`--color-error-rgb`), which a
 * restaurant's own colours bring along.
 */
function withPlainTints(css: string): string {
  const colours = new Set([...css.matchAll(COLOUR)].map(([, name]) => name));

  return css
    .replace(MIXED, (all, whole: string | undefined, newer: string, rule: string) => {
      const plain = rule.replace(TINT, (mix, name: string, percent: string) =>
        colours.has(name) ? `rgb(var(${name}-rgb)/${percent}%)` : mix,
      );

      if (plain === rule) return all;
      return `${whole === rule.replace(TINT, "var($1)") ? "" : (whole ?? "")}${plain}${newer}`;
    })
    .replace(COLOUR, (colour, name: string, hex: string) => `${colour};${name}-rgb:${channels(hex)}`);
}

/**
 * Safari before 16 does not ask how wide a list is: its rows would lack what only wide ones have (`@2xl:flex`), and
 * have what narrow ones do without (`@max-2xl:hidden`). There every list is a narrow one.
 */
const withNarrowLists = (css: string): string => css.replace(NARROW, "$&@supports not (container-type:size)$1");

/** The styles of utility classes, with what they mean in the older browsers that we serve. */
export const forOlderBrowsers = (styles: string): string =>
  [withPlainTints, withNarrowLists].reduce((css, step) => {
    const changed = step(css);
    if (changed === css) throw new Error(`${step.name} finds nothing in the styles: are they written in another way?`);
    return changed;
  }, styles);

export const olderStyles = (): Plugin => ({
  name: "varno-older-styles",
  enforce: "pre",
  apply: "build",
  transform: { filter: { id: /\/theme\.css$/ }, handler: forOlderBrowsers },
});
