import type { PermissionKey, UserRole } from "@/core/permissions/catalogue";
import { DEFAULT_ROLE_PERMISSIONS, isOwnerRole } from "@/core/permissions/catalogue";
import { ApiError } from "./errors";
import { digestToken, newToken } from "./secrets";
import { fieldText, type Kind, type Store } from "./store";

/** A member of a restaurant's staff, as the back end keeps it. Digests never leave the server. */
export interface Account {
  id: string;
  email: string;
  name: string | null;
  role: UserRole;
  active: boolean;
  passwordDigest: string;
  pinDigest?: string;
  overrides?: { granted: PermissionKey[]; revoked: PermissionKey[] };
  createdAt: string;
  /** Further fields of the team screens (working days, allowed devices). */
  [field: string]: unknown;
}

interface StoredSession {
  id: string;
  accountId: string;
  deviceId?: string;
  createdAt: string;
  /** The session that was opened with a password, and from which this one came by PINs and renewals; or itself. */
  signInId: string;
  /** A copied till got this one in place of its original's, which both had until then. */
  copyOf?: string;
  /** Signed out. What was granted on that till until then still counts. */
  endedAt?: string;
}

export interface Session {
  id?: string;
  account: Account;
  restaurantId: string;
  deviceId?: string;
  signInId?: string;
  /** Set when the token is old enough to be replaced; the answer carries it. */
  renewedToken?: string;
}

const LIFETIME_MS = 90 * 86_400_000;
const RENEW_AFTER_MS = 7 * 86_400_000;
/** For how long what somebody granted at a till can be rung up by the next one there. */
const JUST_MS = 15 * 60_000;

/** A till that was set up by copying another one has that one's sign-in, and goes on when the other is signed out. */
const signOutOf = ({ signInId, deviceId = "" }: StoredSession): string => `${signInId} ${deviceId}`;
const onDevice = (deviceId: string) => ({ holding: [fieldText<StoredSession>("deviceId", deviceId)] });

export class Sessions {
  readonly accounts: Kind<Account>;
  private readonly sessions: Kind<StoredSession>;
  /** By the sign-in that has ended and its till: one record, however many PINs were typed since. */
  private readonly signOuts: Kind<{ id: string; createdAt: string }>;
  /**
   * The token that takes an old one's place, by the old one's digest. A till's calls of one moment, its other windows
   * and its event channel all still carry the old one: each gets the same new one. Never written to disk.
   */
  private readonly renewals = new Map<string, string>();

  constructor(
    private readonly store: Store,
    private readonly now: () => Date,
  ) {
    this.accounts = store.kind<Account>("account", { ref: (account) => account.email.toLowerCase(), label: "Membre" });
    this.sessions = store.kind<StoredSession>("session", {
      ref: (session) => session.id,
      state: (session) => session.accountId,
    });
    this.signOuts = store.kind("sign-out");
  }

  open(restaurantId: string, account: Account, deviceId?: string, signInId?: string): string {
    const token = newToken();
    const id = digestToken(token);
    this.sessions.put(restaurantId, {
      id,
      accountId: account.id,
      createdAt: this.now().toISOString(),
      signInId: signInId ?? id,
      ...(deviceId ? { deviceId } : {}),
    });
    return token;
  }

  /**
   * The token with which a copied till goes on under its own id. Asked again after a lost answer, it gets another one.
   */
  openForCopy({ id = "", restaurantId, account, signInId }: Session, deviceId: string): string {
    const token = this.open(restaurantId, account, deviceId, signInId);
    this.sessions.patch(restaurantId, digestToken(token), { copyOf: id });
    return token;
  }

  /**
   * Ends every session of a member: a removed member's till must stop at its next call. Their sales may still wait
   * there, so where they have worked is kept.
   */
  closeAll(restaurantId: string, accountId: string): void {
    const endedAt = this.now().toISOString();
    for (const session of this.sessions.list(restaurantId, { state: accountId }))
      if (!session.endedAt) this.sessions.patch(restaurantId, session.id, { endedAt });
  }

  /**
   * Signing out ends all sessions of the till that came from its sign-in, whoever they are for, and the member's
   * earlier ones on the same device. A sign-in since then stays: the call may be late.
   */
  end({ id = "", restaurantId, account, deviceId }: Session): void {
    const own = this.sessions.find(restaurantId, id);
    if (!own) return;

    const endedAt = this.now().toISOString();
    this.signOuts.put(restaurantId, { id: signOutOf(own), createdAt: endedAt });

    for (const session of this.sessions.list(restaurantId, { state: account.id })) {
      const isFormer = deviceId !== undefined && session.deviceId === deviceId && session.createdAt < own.createdAt;
      if ((session.id === id || isFormer) && !session.endedAt)
        this.sessions.patch(restaurantId, session.id, { endedAt });
    }
  }

  private hasEnded(restaurantId: string, session: StoredSession): boolean {
    return session.endedAt !== undefined || this.signOuts.find(restaurantId, signOutOf(session)) !== undefined;
  }

  /** Whether a session has ended since it was read. */
  isOver({ id = "", restaurantId }: Session): boolean {
    const session = this.sessions.find(restaurantId, id);
    return !session || this.hasEnded(restaurantId, session);
  }

  private renew(restaurantId: string, old: StoredSession, account: Account): string {
    const known = this.renewals.get(old.id);
    const renewed = known && this.sessions.find(restaurantId, digestToken(known));
    if (known && renewed && this.ageOf(renewed) <= RENEW_AFTER_MS) return known;

    const token = this.open(restaurantId, account, old.deviceId, old.signInId);
    this.renewals.set(old.id, token);
    return token;
  }

  /** Nobody can go on with them. Some at each start: there may be years of them. */
  forgetOld(): void {
    const to = new Date(this.now().getTime() - LIFETIME_MS).toISOString();

    for (const restaurantId of this.store.restaurants("session")) {
      for (const kind of [this.sessions, this.signOuts])
        for (const { id } of kind.list(restaurantId, { to, limit: 1000 })) kind.remove(restaurantId, id);
    }
  }

  private ageOf(session: StoredSession): number {
    return this.now().getTime() - Date.parse(session.createdAt);
  }

  read(token: string | undefined): Session {
    const found = token ? this.sessions.findByRef(digestToken(token)) : undefined;
    if (!token || !found) throw new ApiError(401, "TOKEN_INVALID", "Session invalide. Merci de vous reconnecter.");

    const { restaurantId, record } = found;
    if (this.hasEnded(restaurantId, record))
      throw new ApiError(401, "TOKEN_INVALID", "Session invalide. Merci de vous reconnecter.");

    const age = this.ageOf(record);
    if (age > LIFETIME_MS) throw new ApiError(401, "TOKEN_EXPIRED", "Session expirée. Merci de vous reconnecter.");

    const account = this.accounts.find(restaurantId, record.accountId);
    if (!account)
      throw new ApiError(401, "SESSION_REVOKED", "Votre session a ete revoquee. Merci de vous reconnecter.");
    if (!account.active) throw new ApiError(401, "ACCOUNT_DISABLED", "Ce compte est désactivé.");

    return {
      id: record.id,
      account,
      restaurantId,
      signInId: record.signInId,
      ...(record.deviceId ? { deviceId: record.deviceId } : {}),
      ...(age > RENEW_AFTER_MS ? { renewedToken: this.renew(restaurantId, record, account) } : {}),
    };
  }

  /** What the member may do: the restaurant's grid for the role, changed by the member's own exceptions. */
  permissions(restaurantId: string, account: Account): PermissionKey[] {
    const grid = this.store.setting<Record<"MANAGER" | "CASHIER", readonly PermissionKey[]>>(
      restaurantId,
      "role-permissions",
      DEFAULT_ROLE_PERMISSIONS,
    );
    const { granted, revoked } = account.overrides ?? { granted: [], revoked: [] };

    return [...new Set([...grid[account.role === "MANAGER" ? "MANAGER" : "CASHIER"], ...granted])].filter(
      (key) => !revoked.includes(key),
    );
  }

  can(session: Session, key: PermissionKey): boolean {
    return isOwnerRole(session.account.role) || this.permissions(session.restaurantId, session.account).includes(key);
  }

  /** Whether a member has ever signed in on the device of this session. */
  hasUsed({ restaurantId, deviceId }: Session, accountId: string): boolean {
    return (
      deviceId !== undefined &&
      this.sessions.list(restaurantId, { state: accountId, ...onDevice(deviceId), limit: 1 }).length > 0
    );
  }

  /** Whether anybody has signed in on a device, other than by going on there with this session. */
  isUsed({ id, restaurantId }: Session, deviceId: string): boolean {
    return this.sessions
      .list(restaurantId, onDevice(deviceId))
      .some(({ copyOf }) => copyOf === undefined || copyOf !== id);
  }

  /**
   * Whether a member has been at the till of this session since then, or left it only a moment before. They changed
   * places there by PIN: whoever signs in with a password can name any till, and finds nobody there.
   */
  hasBeenHere({ restaurantId, deviceId, signInId = "" }: Session, accountId: string, since?: Date): boolean {
    const ofSignIn = { holding: [fieldText<StoredSession>("signInId", signInId)] };
    const [latest] = this.sessions.list(restaurantId, { state: accountId, ...ofSignIn, order: "newest", limit: 1 });
    if (!latest || deviceId === undefined || latest.deviceId !== deviceId) return false;
    if (!since) return true;

    const before = new Date(since.getTime() - JUST_MS).toISOString();
    if (latest.endedAt && latest.endedAt < before) return false;

    // Whoever signed in after them has taken their place.
    return !this.sessions
      .list(restaurantId, { from: latest.createdAt, to: before, ...ofSignIn })
      .some((session) => session.accountId !== accountId && session.deviceId === deviceId);
  }

  /** Whether a member holds a right at this moment, whatever session they opened before. */
  mayNow(restaurantId: string, accountId: string, key: PermissionKey): boolean {
    const account = this.accounts.find(restaurantId, accountId);
    return account !== undefined && account.active && this.can({ restaurantId, account }, key);
  }
}
