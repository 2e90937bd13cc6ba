import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { digestInBackground, newToken, matchesInBackground } from "../../kernel/secrets";
import { logForStranger } from "../../kernel/strangersLog";
import { TryLimiter } from "../../kernel/tries";
import { requireAllowedDevice, userAnswer } from "../../team/members";
import { staffNotes } from "../../team/staffNotes";

const email = z.string().trim().max(320);
const credentials = z.object({ email, password: z.string().max(1000), deviceId: z.string().max(200).optional() });

/** Opening a session with an e-mail and a password. */
export const authRoutes: RouteFamily = (api, { store, sessions, realtime, now }) => {
  const note = staffNotes(store);
  const tries = new TryLimiter(now);
  api.atStart(() => store.transaction(() => sessions.forgetOld()));
  // An unknown address takes as long to refuse as a wrong password, or the delay would tell which accounts exist.
  const nobodysDigest = digestInBackground(newToken());

  api.open("POST", "/api/auth/login", { body: credentials }, async ({ body, request }) => {
    const found = sessions.accounts.findByRef(body.email.toLowerCase());
    // One door an address and a device: a stranger who guesses does not lock the owner out.
    const door = `${request.ip} ${body.email.toLowerCase()}`;
    const isRight = await tries.check(door, request.ip, async () =>
      matchesInBackground(body.password, found?.record.passwordDigest ?? (await nobodysDigest)),
    );

    if (found && !isRight)
      store.transaction(() =>
        note(found.restaurantId, found.record, now(), "LOGIN_FAILED", { reason: "Mot de passe incorrect" }),
      );
    if (!found || !isRight) throw new ApiError(401, "WRONG_CREDENTIALS", "Email ou mot de passe incorrect");

    const { restaurantId } = found;
    // Read again: the account may have been closed while the password was looked at.
    const account = sessions.accounts.get(restaurantId, found.record.id);
    if (!account.active) throw new ApiError(403, "ACCOUNT_DISABLED", "Ce compte est désactivé.");

    requireAllowedDevice(account, body.deviceId);

    return store.transaction(() => {
      note(restaurantId, account, now(), "LOGIN_SUCCESS");

      return {
        token: sessions.open(restaurantId, account, body.deviceId),
        user: userAnswer(account, restaurantId),
        additions: true,
      };
    });
  });

  api.get("/api/auth/me", { permission: "anybody" }, ({ session, restaurantId }) => ({
    user: userAnswer(session.account, restaurantId),
  }));

  api.post("/api/auth/logout", { permission: "anybody" }, ({ session }) => {
    sessions.end(session);
    realtime.dropSignedOut(session.restaurantId);
  });

  api.open("POST", "/api/auth/forgot-password", { body: z.object({ email }) }, () => {
    logForStranger("A new password was asked for. No e-mail service is set up on this server: nothing was sent.");

    return {
      message: "Si cette adresse a un compte et qu'un serveur email est configuré, un lien vient d'être envoyé.",
    };
  });
};
