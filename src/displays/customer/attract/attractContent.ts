/*
 * Turns a menu of unknown shape into the slides and words of the welcome, leaving out what it
 * cannot use, and holds the rules for telling videos from pictures and for the order of turns.
 */
import { asList, asRecord } from "@/core/lib/json";

export interface AttractSlide {
  kind: "video" | "image";
  src: string;
}

/** What the customer's screen shows between two customers. */
export interface AttractContent {
  slides: AttractSlide[];
  title?: string;
  subtitle?: string;
  logo?: string;
}

/**
 * The extension must end the address or stand before ? or #: "c.MP4?v=2" is a video, "b.mp4.jpg" a
 * picture.
 */
export const isVideoSource = (source: string): boolean => /\.(?:mp4|webm)(?:[?#]|$)/i.test(source);

const filled = (value: unknown): string => (typeof value === "string" ? value.trim() : "");

/** Reads the welcome of the restaurant's public menu. */
export function attractContentFromMenu(menu: unknown, resolve: (path: string) => string | null): AttractContent {
  const { config, restaurant } = asRecord(menu);
  const { attractVideo, attractScreens, attractTitle, attractSubtitle } = asRecord(config);
  const address = (value: unknown) => (filled(value) ? resolve(filled(value)) : null) || undefined;
  // A video replaces all the pictures; the two are not mixed.
  const sources = filled(attractVideo) ? [attractVideo] : asList(attractScreens);
  const logo = address(asRecord(restaurant).logo);

  return {
    slides: sources.flatMap((source) => {
      const src = address(source);
      return src ? [{ kind: isVideoSource(src) ? "video" : "image", src }] : [];
    }),
    ...(filled(attractTitle) ? { title: filled(attractTitle) } : {}),
    ...(filled(attractSubtitle) ? { subtitle: filled(attractSubtitle) } : {}),
    ...(logo ? { logo } : {}),
  };
}

/**
 * Wraps at the end: with 3 slides, 2 leads to 0. The count must be above 0, or the result is NaN.
 */
export const nextSlideIndex = (index: number, count: number): number => (index + 1) % count;
