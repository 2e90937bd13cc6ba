import { type ClassValue, clsx } from "clsx";
import { extendTailwindMerge } from "tailwind-merge";

// The theme's own shadow names, so that a caller's shadow replaces a control's instead of joining it.
const merge = extendTailwindMerge({ extend: { theme: { shadow: ["raised", "float"] } } });

/**
 * Joins class names; of two that set the same property the later one wins, so a caller's class beats a control's own.
 */
export const cn = (...classes: ClassValue[]): string => merge(clsx(classes));
