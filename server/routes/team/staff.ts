import { randomUUID } from "node:crypto";
import { z } from "zod";
import type { Call, RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { digestInBackground, matchesInBackground } from "../../kernel/secrets";
import type { Account } from "../../kernel/sessions";
import { TryLimiter } from "../../kernel/tries";
import { kinds } from "../../model";
import {
  effectivePermissions,
  isAllowedDevice,
  pin,
  pinMark,
  requireAllowedDevice,
  userAnswer,
} from "../../team/members";
import { isOwnTill } from "../../team/ownTill";
import { Giver } from "../../team/rights";
import { staffNotes } from "../../team/staffNotes";

/** Who works here, and how they change places at a till that is signed in already. */
export const staffRoutes: RouteFamily = (api, { store, sessions, now }) => {
  const { traces, orders } = kinds(store);
  const note = staffNotes(store);
  const tries = new TryLimiter(now);

  const wrongPin = () => new ApiError(401, "WRONG_PIN", "Code PIN incorrect");

  /** One door a member: whoever guesses one PIN does not keep the rest of the team out. */
  const checkPin = async (
    { restaurantId, request }: Pick<Call, "restaurantId" | "request">,
    accountId: string,
    typed: string,
  ): Promise<Account> => {
    const account = sessions.accounts.find(restaurantId, accountId);
    if (!account) throw wrongPin();

    if (
      !(await tries.check(`pin:${restaurantId}:${account.id}`, request.ip, () =>
        matchesInBackground(typed, account.pinDigest),
      ))
    ) {
      store.transaction(() => note(restaurantId, account, now(), "LOGIN_FAILED", { reason: "Code PIN incorrect" }));
      throw wrongPin();
    }

    // As it is by now: somebody may have closed it meanwhile.
    return sessions.accounts.get(restaurantId, accountId);
  };

  const mayResetPins = (restaurantId: string, account: Account) =>
    effectivePermissions(sessions, restaurantId, account).includes("manage_employees");

  const requireActive = (account: Account) => {
    // Not a 401: the till would take it for the end of its own session.
    if (!account.active) throw new ApiError(403, "MEMBER_DISABLED", "Ce compte est désactivé.");
  };

  api.get("/api/auth/staff", { permission: "anybody" }, ({ restaurantId, session }) => ({
    data: {
      staff: sessions.accounts
        .list(restaurantId)
        .filter((account) => account.active && account.role !== "SUPER_ADMIN")
        .map((account) => ({
          id: account.id,
          name: account.name || account.email,
          role: account.role,
          pinSet: Boolean(account.pinDigest),
          pinMark: pinMark(account),
          // A till without the server opens for those it knows: it must forget who may not use it any more.
          isAllowedHere: !session.deviceId || isAllowedDevice(account, session.deviceId),
          canResetPins: mayResetPins(restaurantId, account),
        })),
    },
  }));

  api.waiting(
    "POST",
    "/api/auth/pin-login",
    {
      permission: "anybody",
      body: z.object({ userId: z.string(), pin: z.string().max(20), deviceId: z.string().max(200).optional() }),
    },
    async (call) => {
      const { restaurantId, body } = call;
      const account = await checkPin(call, body.userId, body.pin);
      requireActive(account);
      // Whoever names another till stays at their own: there they could open its tables, and give discounts in the name
      // of who is there.
      const deviceId =
        body.deviceId !== undefined && isOwnTill({ store, sessions }, call.session, body.deviceId)
          ? body.deviceId
          : call.session.deviceId;

      requireAllowedDevice(account, deviceId);

      // No repeat gets this answer again: it holds a session.
      return store.transaction(() => {
        note(restaurantId, account, now(), "LOGIN_SUCCESS");

        return {
          token: sessions.open(restaurantId, account, deviceId, call.session.signInId),
          user: userAnswer(account, restaurantId),
          pinMark: pinMark(account),
        };
      });
    },
  );

  const reset = z.object({ userId: z.string(), approverId: z.string(), approverPin: z.string().max(20), newPin: pin });

  api.waiting("POST", "/api/auth/pin-reset", { permission: "anybody", body: reset }, async (call) => {
    const { restaurantId, body } = call;
    const approver = await checkPin(call, body.approverId, body.approverPin);
    const pinDigest = await digestInBackground(body.newPin);
    store.transaction(() => {
      const member = sessions.accounts.get(restaurantId, body.userId);
      requireActive(member);
      const isColleague = approver.active && approver.id !== member.id;
      const mayApprove =
        isColleague &&
        mayResetPins(restaurantId, approver) &&
        new Giver(sessions, restaurantId, approver).mayGivePin(member);

      if (!mayApprove) throw new ApiError(403, "FORBIDDEN", "Cette personne ne peut pas valider ce code.");

      sessions.accounts.patch(restaurantId, member.id, { pinDigest });
      note(restaurantId, approver, now(), "PIN_CHANGED", { label: member.name || member.email });
    });
    tries.forgive(`pin:${restaurantId}:${body.userId}`);
  });

  api.waiting(
    "POST",
    "/api/auth/pin-self",
    { permission: "anybody", body: z.object({ userId: z.string(), password: z.string().max(1000), newPin: pin }) },
    async ({ restaurantId, body, request }) => {
      const account = sessions.accounts.get(restaurantId, body.userId);
      requireActive(account);

      if (
        !(await tries.check(`password:${restaurantId}:${account.id}`, request.ip, () =>
          matchesInBackground(body.password, account.passwordDigest),
        ))
      ) {
        throw new ApiError(401, "WRONG_PASSWORD", "Mot de passe incorrect");
      }

      const pinDigest = await digestInBackground(body.newPin);
      store.transaction(() => {
        sessions.accounts.patch(restaurantId, account.id, { pinDigest });
        note(restaurantId, account, now(), "PIN_CHANGED", { label: account.name || account.email });
      });
    },
  );

  const name = z.string().max(500);
  const handoff = z.object({
    orderIds: z.array(z.string()).min(1).max(500),
    type: z.enum(["CASHIER_CHANGED", "TAKEN_FROM_WAITER"]),
    fromName: name.nullish(),
    toName: name,
    at: z.iso.datetime(),
    tableName: name.nullish(),
  });

  /**
   * A table changed hands: its orders carry that history. Who took it over is what the till says; who says so is known.
   */
  api.post(
    "/api/admin/orders/handoffs",
    { permission: ["manage_tables", "process_payment"], body: handoff },
    ({ restaurantId, session, body }) => {
      const { orderIds, type, fromName, toName, at, tableName } = body;
      const { account } = session;

      for (const orderId of new Set(orderIds)) {
        if (!orders.find(restaurantId, orderId)) continue;
        traces.put(restaurantId, {
          id: randomUUID(),
          at,
          action: type,
          by: account.name || account.email,
          userId: account.id,
          orderId,
          ...(tableName ? { label: tableName } : {}),
          detail: { fromName: fromName ?? null, toName, tableName: tableName ?? null },
        });
      }
    },
  );
};
