import type { Call, RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { kinds } from "../../model";
import { Desk } from "../../orders/rights/desk";
import { OpenTables, takeOver, toldTables } from "../../orders/tables/openTables";
import { isOwnTill } from "../../team/ownTill";

const PATH = "/api/admin/table-holds";

/** A till that starts tells all its tables at once, each with everything that was ordered there. */
const MAX_BYTES = 16 * 1024 * 1024;

/** The tables that tills have open: told by each, and taken over by another. */
export const openTableRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);
  const tablesOf = (call: Call) => new OpenTables(Desk.of(call, context, shared));

  const tablesAt = (call: Call, deviceId: string) => {
    if (!isOwnTill(context, call.session, deviceId))
      throw new ApiError(
        403,
        "OTHER_DEVICE",
        "Cette session a été ouverte sur une autre caisse. Merci de vous reconnecter.",
      );
    return tablesOf(call);
  };

  api.get(PATH, { permission: "anybody" }, (call) => ({ data: tablesOf(call).list() }));

  // Whoever is signed in: the table is open, and its guests have paid, whatever that member may do.
  api.put(PATH, { permission: "anybody", body: toldTables, maxBytes: MAX_BYTES }, (call) => ({
    data: tablesAt(call, call.body.deviceId).tell(call.body),
  }));

  api.post(`${PATH}/take`, { permission: ["manage_tables", "process_payment"], body: takeOver }, (call) => ({
    data: tablesAt(call, call.body.deviceId).take(call.body),
  }));
};
