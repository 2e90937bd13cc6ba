/** Small readers for values that come from outside: server answers, storage, files, other windows. */
export type JsonRecord = Record<string, unknown>;

export const isRecord = (value: unknown): value is JsonRecord =>
  typeof value === "object" && value !== null && !Array.isArray(value);

export const asRecord = (value: unknown): JsonRecord => (isRecord(value) ? value : {});

export const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The records of a list; whatever else is in it is left out. */
export const asRecords = (value: unknown): JsonRecord[] => asList(value).filter(isRecord);

export const asText = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined);

/** The texts of a list; whatever else is in it is left out. */
export const asTexts = (value: unknown): string[] => asList(value).filter((entry) => typeof entry === "string");

export const isMissing = (value: unknown): value is null | undefined => value === undefined || value === null;

/** Numbers arrive as numbers or as decimal texts; anything that is not a finite number gives the default. */
export function toNumber(value: unknown, fallback = 0): number {
  if (isMissing(value)) return fallback;
  const number = typeof value === "string" && value.trim() === "" ? 0 : Number(value);
  return Number.isFinite(number) ? number : fallback;
}

/** The record with these amounts as numbers. One that is missing or null stays so. */
export const withNumbers = <T extends object>(record: T, ...fields: Array<keyof T>): T => ({
  ...record,
  ...Object.fromEntries(
    fields.flatMap((field) => (isMissing(record[field]) ? [] : [[field, toNumber(record[field])]])),
  ),
});

/**
 * JSON for the device's storage, in which one "œ" or "€" would make the browser keep the whole text in twice the
 * room. All that is stored is read in one go before the till's first line runs.
 */
export const storedJson = (value: unknown): string =>
  `${JSON.stringify(value)}`.replace(
    /[\u0100-\uffff]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );

/** The same content, whatever is missing or undefined. */
export const isSameJson = (a: unknown, b: unknown): boolean => JSON.stringify(a ?? null) === JSON.stringify(b ?? null);

export const definedOnly = <T extends object>(fields: T): T =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as T;
