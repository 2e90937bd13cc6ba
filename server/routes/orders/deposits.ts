/*
 * Reads, takes and gives back money held for orders. Handlers build a Desk from the call and pass
 * it to the deposit functions, which do the work and return the amounts sent back.
 */
import { z } from "zod";
import { round2 } from "@/core/lib/money";
import type { Call, RouteFamily } from "../../kernel/api";
import { kinds } from "../../model";
import { returnDeposit, takeDeposit, takeTablePartial } from "../../orders/money/deposits";
import { depositOf, legsOf } from "../../orders/money/legs";
import { Desk } from "../../orders/rights/desk";

const orderId = z.string().min(1);
/**
 * The limits apply to the number as sent; rounding comes after them.
 */
const amount = z.number().positive().max(1_000_000).transform(round2);
/**
 * A missing id and a null one both become null, so handlers never meet undefined.
 */
const deviceId = z
  .string()
  .max(200)
  .nullish()
  .transform((id) => id ?? null);

const MAX_ORDERS = 200;
const SELLS = { permission: ["process_payment", "defer_payment"] } as const;

/** Cash taken for orders that are not paid yet. */
export const depositRoutes: RouteFamily = (api, context) => {
  const shared = kinds(context.store);
  const deskOf = (call: Call) => Desk.of(call, context, shared);

  api.get("/api/admin/cash/deposits", { permission: "anybody" }, (call) => {
    const desk = deskOf(call);
    // Empty pieces are dropped, so "a,,b" asks for a and b. Ids after the first 200 are ignored
    // without an error.
    const ids = (call.query.orderIds ?? "").split(",").filter(Boolean).slice(0, MAX_ORDERS);
    const deposits = ids.map((id) => [id, depositOf(legsOf(desk, { id }))] as const);
    // Orders with nothing held are left out, so a reader has to take a missing id as zero.
    return { balances: Object.fromEntries(deposits.filter(([, balance]) => balance > 0)) };
  });

  api.post(
    "/api/admin/cash/deposits",
    {
      ...SELLS,
      body: z.object({ orderId, amount, deviceId, tablePartialOrderIds: z.array(orderId).max(500).default([]) }),
    },
    (call) => {
      // The body and takeDeposit name the partial orders differently; the rest of the body passes
      // unchanged.
      const { tablePartialOrderIds: partialOrderIds, ...deposit } = call.body;
      return { balance: takeDeposit(deskOf(call), deposit.orderId, { ...deposit, partialOrderIds }) };
    },
  );

  api.post("/api/admin/cash/deposits/:orderId/refund", { ...SELLS, body: z.object({ deviceId }) }, (call) => ({
    refunded: returnDeposit(deskOf(call), call.params.orderId ?? "", call.body.deviceId),
  }));

  api.post(
    "/api/admin/cash/table-partials",
    { ...SELLS, body: z.object({ orderId, amount, deviceId, tableName: z.string().max(200).nullish() }) },
    (call) => {
      takeTablePartial(deskOf(call), call.body.orderId, call.body.amount, call.body.deviceId);
      return { ok: true };
    },
  );
};
