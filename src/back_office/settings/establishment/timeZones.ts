const PREFERRED_TIME_ZONES = [
  "Europe/Paris",
  "Asia/Dubai",
  "Europe/London",
  "Europe/Brussels",
  "Europe/Zurich",
  "Africa/Casablanca",
  "Africa/Tunis",
  "Africa/Algiers",
  "Asia/Riyadh",
  "Asia/Qatar",
  "America/Montreal",
  "Indian/Reunion",
  "America/Martinique",
] as const;

/** The present zone first, then those of most restaurants, then every other. */
export const timeZoneOptions = (current: string): string[] => [
  ...new Set([current, ...PREFERRED_TIME_ZONES, ...Intl.supportedValuesOf("timeZone")]),
];

/** " (GMT+1)", or nothing for a zone that this device does not know. */
export function timeZoneOffsetSuffix(timeZone: string, now = new Date()): string {
  try {
    const parts = new Intl.DateTimeFormat("en-US", { timeZone, timeZoneName: "shortOffset" }).formatToParts(now);
    const offset = parts.find(({ type }) => type === "timeZoneName")?.value;
    return offset ? ` (${offset})` : "";
  } catch {
    return "";
  }
}
