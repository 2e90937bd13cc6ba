import type { PermissionKey } from "@/core/permissions/catalogue";
import type { PermissionOverrides } from "@/core/permissions/teamService";

/** What a person may do apart from their role. */
export type OverrideMap = ReadonlyMap<PermissionKey, "granted" | "revoked">;

export const overrideMapOf = ({ granted, revoked }: PermissionOverrides): OverrideMap =>
  new Map([...granted.map((key) => [key, "granted"] as const), ...revoked.map((key) => [key, "revoked"] as const)]);

export const overridesOf = (map: OverrideMap): PermissionOverrides => {
  const keys = (kind: "granted" | "revoked") => [...map].flatMap(([key, value]) => (value === kind ? [key] : []));
  return { granted: keys("granted"), revoked: keys("revoked") };
};

export const isAllowed = (map: OverrideMap, roleRights: readonly PermissionKey[], key: PermissionKey): boolean => (map.has(key) ? map.get(key) === "granted" : roleRights.includes(key));

/** Back at what the role gives, a right has no exception; one that was saved comes back as it was. */
export function switchRight(map: OverrideMap, saved: OverrideMap, roleRights: readonly PermissionKey[], key: PermissionKey): OverrideMap {
  const isOn = !isAllowed(map, roleRights, key);
  const next = new Map(map);
  const wanted = isOn ? "granted" : "revoked";
  if (saved.get(key) === wanted || isOn !== roleRights.includes(key)) next.set(key, wanted);
  else next.delete(key);
  return next;
}

export const isSameSet = (a: readonly string[], b: readonly string[]): boolean => a.length === b.length && a.every((entry) => b.includes(entry));
