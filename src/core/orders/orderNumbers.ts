import { asRecord } from "@/core/lib/json";

/** The order numbers that people call out; fiscal numbers are the server's. */
export interface OrderNumberSettings {
  /** "daily" starts again each day, "cyclic" runs from `min` to `max`. */
  mode: "daily" | "cyclic";
  min: number;
  max: number;
  next: number;
}

export const DEFAULT_ORDER_NUMBER_SETTINGS: Readonly<OrderNumberSettings> = {
  mode: "daily",
  min: 1,
  max: 100,
  next: 1,
};

const MAX_NUMBER = 9999;

/** The nearest whole number inside the bounds; what is no number counts as the lower one. */
function bounded(value: unknown, min: number, max: number): number {
  const isReadable = value === null || typeof value !== "object";
  const number = isReadable ? Number(value) : Number.NaN;
  return Number.isNaN(number) ? min : Math.min(max, Math.max(min, Math.round(number)));
}

/** Brings the numbers into order: 1 to 9999, the smallest first, the next one between the two. */
export function normalizeOrderNumberSettings(
  settings: Partial<Record<keyof OrderNumberSettings, unknown>> | null | undefined,
): OrderNumberSettings {
  const {
    mode,
    min: smallest = DEFAULT_ORDER_NUMBER_SETTINGS.min,
    max: largest = DEFAULT_ORDER_NUMBER_SETTINGS.max,
    next,
  } = settings ?? {};
  const min = bounded(smallest, 1, MAX_NUMBER);
  const max = bounded(largest, min, MAX_NUMBER);

  return {
    mode: mode === "cyclic" ? "cyclic" : "daily",
    min,
    max,
    next: bounded(next === undefined ? min : next, min, max),
  };
}

export function parseOrderNumberSettings(text: string | null): OrderNumberSettings {
  try {
    return normalizeOrderNumberSettings(asRecord(JSON.parse(text ?? "null")));
  } catch {
    return { ...DEFAULT_ORDER_NUMBER_SETTINGS };
  }
}

/** The settings with what was typed into the form. */
export const mergeOrderNumberSettings = (
  settings: OrderNumberSettings,
  patch: Partial<Record<keyof OrderNumberSettings, unknown>>,
): OrderNumberSettings => normalizeOrderNumberSettings({ ...settings, ...patch });

/** What the next order will be called; null while the numbers start again each day, which the server counts. */
export const previewDisplayOrderNumber = ({ mode, next }: OrderNumberSettings): string | null =>
  mode === "cyclic" ? String(next) : null;
