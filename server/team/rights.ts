import { isOwnerRole, isRoleAbove, type PermissionKey, type UserRole } from "@/core/permissions/catalogue";
import { ApiError } from "../kernel/errors";
import type { Account, Sessions } from "../kernel/sessions";
import { effectivePermissions } from "./members";

export type RoleGrid = Record<"MANAGER" | "CASHIER", readonly PermissionKey[]>;
export type Overrides = NonNullable<Account["overrides"]>;

const gained = (before: readonly PermissionKey[], after: readonly PermissionKey[]): PermissionKey[] =>
  after.filter((key) => !before.includes(key));

/**
 * What a member may hand on. An owner gives everything; everybody else gives what they hold, and nothing to
 * themselves: whoever manages the team would otherwise become whatever they like.
 */
export class Giver {
  private readonly own: readonly PermissionKey[];
  private readonly isOwner: boolean;

  constructor(
    private readonly sessions: Sessions,
    private readonly restaurantId: string,
    private readonly account: Account,
  ) {
    this.own = effectivePermissions(sessions, restaurantId, account);
    this.isOwner = isOwnerRole(account.role);
  }

  private requireOwn(keys: readonly PermissionKey[]): void {
    if (!this.isOwner && keys.some((key) => !this.own.includes(key)))
      throw new ApiError(403, "RIGHT_NOT_HELD", "Vous ne pouvez donner que les droits que vous avez vous-même.");
  }

  private requireNothingForOneself(keys: readonly PermissionKey[]): void {
    if (!this.isOwner && keys.length > 0)
      throw new ApiError(403, "OWN_RIGHTS", "Vous ne pouvez pas vous donner de droits à vous-même.");
  }

  /** Whatever is done to a member: a cashier who manages the team must not shut the manager out of the till. */
  requireRank(member: Pick<Account, "role">): void {
    if (!this.isOwner && isRoleAbove(member.role, this.account.role))
      throw new ApiError(
        403,
        "ROLE_ABOVE",
        "Seul quelqu'un du même rôle ou d'un rôle au-dessus peut modifier ce compte.",
      );
  }

  /** Changes of the grid reach everybody of a role, the one who makes them included. */
  requireGrid(before: RoleGrid, after: RoleGrid): void {
    for (const role of ["MANAGER", "CASHIER"] as const) {
      const added = gained(before[role], after[role]);
      const isAbove = !this.isOwner && isRoleAbove(role, this.account.role);
      if (isAbove && added.length + gained(after[role], before[role]).length > 0)
        throw new ApiError(403, "ROLE_ABOVE", "Vous ne pouvez pas changer un rôle au-dessus du vôtre.");

      this.requireOwn(added);
      if (this.account.role === role) this.requireNothingForOneself(added);
    }
  }

  requireMember(member: Account, after: { role: UserRole; overrides: Overrides }): void {
    if (this.isOwner) return;
    // Only an owner makes or unmakes owners.
    if (isOwnerRole(member.role) || isOwnerRole(after.role))
      throw new ApiError(403, "FORBIDDEN", "Seul le patron peut changer les droits d'un patron.");
    if ([member.role, after.role].some((role) => isRoleAbove(role, this.account.role)))
      throw new ApiError(403, "ROLE_ABOVE", "Vous ne pouvez pas changer un rôle au-dessus du vôtre.");

    const before = member.overrides?.granted ?? [];
    // A right that the role gives as well would stay when the role loses it.
    const added = [
      ...gained(before, after.overrides.granted),
      ...gained(
        effectivePermissions(this.sessions, this.restaurantId, member),
        effectivePermissions(this.sessions, this.restaurantId, { ...member, ...after }),
      ),
    ];

    if (member.id === this.account.id) this.requireNothingForOneself(added);
    this.requireOwn(added);
  }

  /** Whoever sets a PIN can sign in with it: it opens no more than they may do already. */
  mayGivePin(member: Account): boolean {
    if (this.isOwner || member.id === this.account.id) return true;
    if (isRoleAbove(member.role, this.account.role)) return false;
    return gained(this.own, effectivePermissions(this.sessions, this.restaurantId, member)).length === 0;
  }

  requirePin(member: Account): void {
    if (!this.mayGivePin(member))
      throw new ApiError(403, "PIN_ABOVE", "Seul quelqu'un qui a au moins les mêmes droits peut changer ce code.");
  }

  /** A new account has its PIN and password from who makes it, so it starts with no right that they lack. */
  overridesOfNew(role: "MANAGER" | "CASHIER", grid: RoleGrid): Pick<Account, "overrides"> {
    const revoked = this.isOwner ? [] : gained(this.own, grid[role]);
    return revoked.length > 0 ? { overrides: { granted: [], revoked } } : {};
  }
}
