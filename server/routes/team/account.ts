/*
 * Lets members ask for the deletion of their own account, see its date and call it off. Asking
 * only marks the account; the removal comes later, from the job set going at start, which works
 * through `remove`. Asking and cancelling each leave a note in the staff's records.
 */
import { z } from "zod";
import type { RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { matchesInBackground } from "../../kernel/secrets";
import { TryLimiter } from "../../kernel/tries";
import { cancelDeletion, deletionOf, removeMember, requestDeletion, startAccountDeletions } from "../../team/deletion";
import { staffNotes } from "../../team/staffNotes";

/** What members may do with their own account. */
export const accountRoutes: RouteFamily = (api, context) => {
  const { sessions, now } = context;
  const note = staffNotes(context.store);
  // Made once for all requests: a limiter created inside the handler would forget the earlier
  // tries.
  const tries = new TryLimiter(now);
  const remove = api.longWork("remove-member", (restaurantId, member: { id: string }, step) =>
    removeMember(context, restaurantId, member, step),
  );

  api.atStart(() => startAccountDeletions(context, remove));

  api.get("/api/admin/account/delete-status", { permission: "anybody" }, ({ session }) => ({
    data: deletionOf(session.account),
  }));

  api.waiting(
    "POST",
    "/api/admin/account/delete-request",
    { permission: "anybody", body: z.object({ password: z.string().max(1000) }) },
    async ({ restaurantId, session, body, request, once }) => {
      const { account } = session;
      // Tries are counted under the restaurant and the account, with the caller's address passed
      // along. The password is compared before `once` is entered, so a wrong one writes nothing.
      const isRight = await tries.check(`password:${restaurantId}:${account.id}`, request.ip, () =>
        matchesInBackground(body.password, account.passwordDigest),
      );

      // Not a 401: the till would take it for the end of its session.
      if (!isRight) throw new ApiError(403, "WRONG_PASSWORD", "Mot de passe incorrect");

      return once(() => {
        requestDeletion(sessions, restaurantId, account.id, now());
        note(restaurantId, account, now(), "ACCOUNT_DELETION_ASKED");
        // Read afresh, so the answer shows the account as it is after the request was recorded.
        return { data: deletionOf(sessions.accounts.get(restaurantId, account.id)) };
      });
    },
  );

  api.post("/api/admin/account/delete-cancel", { permission: "anybody" }, ({ restaurantId, session }) => {
    cancelDeletion(sessions, restaurantId, session.account.id);
    note(restaurantId, session.account, now(), "ACCOUNT_DELETION_CANCELLED");
  });
};
