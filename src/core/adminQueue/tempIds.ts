import { uuid } from "@/core/lib/ids";

/** Records made while the server is away carry such ids until it has given them their own. */
export const OFFLINE_TEMP_PREFIX = "offline-temp:";

export const makeOfflineTempId = (kind: string): string => `${OFFLINE_TEMP_PREFIX}${kind}:${uuid()}`;

const isOfflineTempId = (value: unknown): value is string =>
  typeof value === "string" && value.startsWith(OFFLINE_TEMP_PREFIX);

/** Of records, and of sales that wait for the server together with their lines: the kitchen cooks those meanwhile. */
const TEMP_IDS_IN_PATH = /offline-[^/?]+/g;

export const hasOfflineTempId = (path: string): boolean => path.search(TEMP_IDS_IN_PATH) >= 0;

/** Every text of a JSON value, at any depth. */
export function textsIn(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(textsIn) : [];
}

/** A copy of a JSON value with its texts replaced; keys and everything else stay. */
export function mapTexts(value: unknown, replace: (text: string) => string): unknown {
  if (typeof value === "string") return replace(value);
  if (Array.isArray(value)) return value.map((element) => mapTexts(element, replace));
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, mapTexts(field, replace)]));
}

export const containsOfflineTempId = (value: unknown): boolean => textsIn(value).some(isOfflineTempId);

export const tempIdsOf = (path: string, data: unknown): string[] => [
  ...new Set([...(path.match(TEMP_IDS_IN_PATH) ?? []), ...textsIn(data).filter(isOfflineTempId)]),
];

export const resolveOfflineTempPath = (path: string, serverIds: ReadonlyMap<string, string>): string =>
  path.replace(TEMP_IDS_IN_PATH, (id) => serverIds.get(id) ?? id);

export const resolveOfflineTempBody = (data: unknown, serverIds: ReadonlyMap<string, string>): unknown =>
  mapTexts(data, (text) => serverIds.get(text) ?? text);
