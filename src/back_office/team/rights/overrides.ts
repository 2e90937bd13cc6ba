import type { PermissionKey } from "@/core/permissions/catalogue";
import type { PermissionOverrides } from "../teamService";

/** What a person may do apart from their role. */
export type OverrideMap = ReadonlyMap<PermissionKey, "granted" | "revoked">;

export const overrideMapOf = ({ granted, revoked }: PermissionOverrides): OverrideMap =>
  new Map([...granted.map((key) => [key, "granted"] as const), ...revoked.map((key) => [key, "revoked"] as const)]);

export const overridesOf = (map: OverrideMap): PermissionOverrides => {
  const keys = (kind: "granted" | "revoked") => [...map].flatMap(([key, value]) => (value === kind ? [key] : []));
  return { granted: keys("granted"), revoked: keys("revoked") };
};

export const isAllowed = (map: OverrideMap, roleRights: readonly PermissionKey[], key: PermissionKey): boolean =>
  map.has(key) ? map.get(key) === "granted" : roleRights.includes(key);

/** Back at what the role gives, a right has no exception; one that was saved comes back as it was. */
export function switchRight(
  map: OverrideMap,
  saved: OverrideMap,
  roleRights: readonly PermissionKey[],
  key: PermissionKey,
): OverrideMap {
  const isOn = !isAllowed(map, roleRights, key);
  const next = new Map(map);
  const wanted = isOn ? "granted" : "revoked";
  if (saved.get(key) === wanted || isOn !== roleRights.includes(key)) next.set(key, wanted);
  else next.delete(key);
  return next;
}

/**
 * What was edited, over the exceptions as they are now: a right that somebody else took away meanwhile does not come
 * back.
 */
export function editedOverrides(now: OverrideMap, loaded: OverrideMap, edited: OverrideMap): OverrideMap {
  const next = new Map(now);

  for (const key of new Set([...loaded.keys(), ...edited.keys()])) {
    const wanted = edited.get(key);
    if (wanted === loaded.get(key)) continue;
    if (wanted) next.set(key, wanted);
    else next.delete(key);
  }

  return next;
}

/** The same for the rights of a role. */
export const editedRights = (
  now: readonly PermissionKey[],
  loaded: readonly PermissionKey[],
  edited: readonly PermissionKey[],
): PermissionKey[] => [
  ...now.filter((key) => edited.includes(key) || !loaded.includes(key)),
  ...edited.filter((key) => !now.includes(key) && !loaded.includes(key)),
];

export const isSameSet = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((entry) => b.includes(entry));
