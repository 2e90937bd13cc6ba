import type { Call, RouteFamily } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { kinds } from "../../model";
import type { DeviceRecord } from "../../model/devices";
import { Desk } from "../../orders/desk";
import { TableHolds, takeOver, toldTables } from "../../orders/tableHolds";

const HOLDS = "/api/admin/table-holds";

/** A till that starts tells all its tables at once, each with everything that was ordered there. */
const MAX_BYTES = 16 * 1024 * 1024;

/** The tables that tills have open: told by each, and taken over by another. */
export const tableHoldRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);
  const holdsOf = (call: Call) => new TableHolds(Desk.of(call, context, shared));

  /**
   * A member speaks for the till at which they signed in. A copied till has taken a new id since, and a session may
   * name no till at all: these speak for one at which nobody has signed in yet.
   */
  const holdsAt = (call: Call, deviceId: string) => {
    const { restaurantId, session } = call;
    const isKnown = () => session.deviceId === undefined || context.store.kind<DeviceRecord>("device").findByRef(deviceId, restaurantId) !== undefined;
    const isOwn = session.deviceId === deviceId || (isKnown() && !context.sessions.isUsed(restaurantId, deviceId));
    if (!isOwn) throw new ApiError(403, "OTHER_DEVICE", "Cette session a été ouverte sur une autre caisse. Merci de vous reconnecter.");
    return holdsOf(call);
  };

  api.get(HOLDS, {}, (call) => ({ data: holdsOf(call).list() }));

  // Whoever is signed in: the table is open, and its guests have paid, whatever that member may do.
  api.put(HOLDS, { body: toldTables, maxBytes: MAX_BYTES }, (call) => ({ data: holdsAt(call, call.body.deviceId).tell(call.body) }));

  api.post(`${HOLDS}/take`, { permission: ["manage_tables", "process_payment"], body: takeOver }, (call) => ({ data: holdsAt(call, call.body.deviceId).take(call.body) }));
};
