import { isRecord } from "@/core/lib/json";

/** Without what is null, and no tip of 0: many a server leaves that out, and the till reads both. */
export function withoutNulls(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNulls);
  if (!isRecord(value)) return value;

  return Object.fromEntries(
    Object.entries(value).flatMap(([field, inner]) =>
      inner === null || (field === "tip" && inner === 0) ? [] : [[field, withoutNulls(inner)]],
    ),
  );
}
