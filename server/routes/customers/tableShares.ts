import type { Call, RouteFamily } from "../../kernel/api";
import { kinds } from "../../model";
import {
  allocateShares,
  cancelShare,
  createShare,
  newShare,
  settleShares,
  sharesOfTable,
} from "../../orders/money/tableShares";
import { Desk } from "../../orders/rights/desk";

const SHARES = "/api/admin/table-loyalty-shares";
const PAYS = { permission: "process_payment" } as const;

/** The loyalty of people who pay a part of a table. */
export const tableShareRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);
  const deskOf = (call: Call) => Desk.of(call, context, shared);

  api.post(SHARES, { ...PAYS, body: newShare }, (call) => {
    const { id, shareKey, pointsRedeemed, redeemValue, rewardName } = createShare(deskOf(call), call.body);
    return { data: { share: { id, shareKey, pointsRedeemed, redeemValue, rewardName } } };
  });

  api.delete(`${SHARES}/:id`, PAYS, (call) => {
    cancelShare(deskOf(call), call.params.id ?? "");
    return { message: "ok" };
  });

  api.post(`${SHARES}/allocate`, { permission: ["process_payment", "defer_payment"], body: sharesOfTable }, (call) => {
    allocateShares(deskOf(call), call.body);
    return { ok: true };
  });

  api.post(`${SHARES}/settle`, { ...PAYS, body: sharesOfTable }, (call) => ({
    data: settleShares(deskOf(call), call.body),
  }));
};
