import { randomUUID } from "node:crypto";
import { z } from "zod";
import { isOwnerRole } from "@/core/permissions/catalogue";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { digestSecret, secretMatches } from "../../kernel/secrets";
import type { Account } from "../../kernel/sessions";
import { TryLimiter } from "../../kernel/tries";
import { kinds } from "../../model";
import { effectivePermissions, pin, requireAllowedDevice, userAnswer } from "../../team/members";

const FIVE_MINUTES = 5 * 60_000;

/** Who works here, and how they change places at a till that is signed in already. */
export const staffRoutes: RouteFamily = (api, { store, sessions, now }) => {
  const { traces, orders } = kinds(store);
  const tries = new TryLimiter(5, FIVE_MINUTES, now);

  const wrongPin = () => new ApiError(401, "WRONG_PIN", "Code PIN incorrect");

  /** One door a member: whoever guesses one PIN does not keep the rest of the team out. */
  const checkPin = (restaurantId: string, account: Account | undefined, typed: string): Account => {
    if (!account) throw wrongPin();
    if (!tries.check(`pin:${restaurantId}:${account.id}`, () => secretMatches(typed, account.pinDigest))) throw wrongPin();
    return account;
  };

  const mayResetPins = (restaurantId: string, account: Account) => effectivePermissions(sessions, restaurantId, account).includes("manage_employees");

  const requireActive = (account: Account) => {
    // Not a 401: the till would take it for the end of its own session.
    if (!account.active) throw new ApiError(403, "MEMBER_DISABLED", "Ce compte est désactivé.");
  };

  api.get("/api/auth/staff", {}, ({ restaurantId }) => ({
    data: {
      staff: sessions.accounts
        .list(restaurantId)
        .filter((account) => account.active && account.role !== "SUPER_ADMIN")
        .map((account) => ({
          id: account.id,
          name: account.name || account.email,
          role: account.role,
          pinSet: Boolean(account.pinDigest),
          canResetPins: mayResetPins(restaurantId, account),
        })),
    },
  }));

  api.post("/api/auth/pin-login", { body: z.object({ userId: z.string(), pin: z.string(), deviceId: z.string().optional() }) }, ({ restaurantId, body, now }) => {
    const account = checkPin(restaurantId, sessions.accounts.find(restaurantId, body.userId), body.pin);
    requireActive(account);
    requireAllowedDevice(account, body.deviceId);
    traces.put(restaurantId, { id: randomUUID(), at: now.toISOString(), action: "LOGIN_SUCCESS", by: account.name, userId: account.id });
    return { token: sessions.open(restaurantId, account, body.deviceId), user: userAnswer(account, restaurantId) };
  });

  api.post(
    "/api/auth/pin-reset",
    { body: z.object({ userId: z.string(), approverId: z.string(), approverPin: z.string(), newPin: pin }) },
    ({ restaurantId, body }) => {
      const member = sessions.accounts.get(restaurantId, body.userId);
      requireActive(member);
      const approver = checkPin(restaurantId, sessions.accounts.find(restaurantId, body.approverId), body.approverPin);
      const mayApprove = approver.active && approver.id !== member.id && mayResetPins(restaurantId, approver) && (!isOwnerRole(member.role) || isOwnerRole(approver.role));
      if (!mayApprove) throw new ApiError(403, "FORBIDDEN", "Cette personne ne peut pas valider ce code.");
      sessions.accounts.patch(restaurantId, member.id, { pinDigest: digestSecret(body.newPin) });
      tries.check(`pin:${restaurantId}:${member.id}`, () => true);
    },
  );

  api.post("/api/auth/pin-self", { body: z.object({ userId: z.string(), password: z.string(), newPin: pin }) }, ({ restaurantId, body }) => {
    const account = sessions.accounts.get(restaurantId, body.userId);
    requireActive(account);
    if (!tries.check(`password:${restaurantId}:${account.id}`, () => secretMatches(body.password, account.passwordDigest))) {
      throw new ApiError(401, "WRONG_PASSWORD", "Mot de passe incorrect");
    }
    sessions.accounts.patch(restaurantId, account.id, { pinDigest: digestSecret(body.newPin) });
  });

  const handoff = z.object({
    orderIds: z.array(z.string()).min(1).max(500),
    type: z.enum(["CASHIER_CHANGED", "TAKEN_FROM_WAITER"]),
    fromName: z.string().nullish(),
    toName: z.string(),
    at: z.iso.datetime(),
    tableName: z.string().nullish(),
  });

  /** A table changed hands: its orders carry that history. */
  api.post("/api/admin/orders/handoffs", { body: handoff }, ({ restaurantId, session, body }) => {
    const { orderIds, type, fromName, toName, at, tableName } = body;
    const { account } = session;
    for (const orderId of new Set(orderIds)) {
      if (!orders.find(restaurantId, orderId)) continue;
      traces.put(restaurantId, {
        id: randomUUID(),
        at,
        action: type,
        by: toName,
        userId: toName === (account.name || account.email) ? account.id : null,
        orderId,
        ...(tableName ? { label: tableName } : {}),
        detail: { fromName: fromName ?? null, toName, tableName: tableName ?? null },
      });
    }
  });
};
