/*
 * Cuts a paid order down to what the VAT of its money is worked out from, plus its numbers,
 * service mode and the user's name. `OrderCopies` gets this reduction together with the name
 * "sold_order". Current and former lines go through one helper, so `orderAsOf` can swap one
 * version for another.
 */
import { definedOnly } from "../kernel/definedOnly";
import type { OrderLine, OrderRecord } from "../model/orders";
import { OrderCopies } from "./orderCopies";
import type { TaxedOrder } from "./receipts";

export type BriefOrder = TaxedOrder &
  Pick<OrderRecord, "orderNumber" | "serviceMode" | "fiscalNumber"> & { user: Pick<OrderRecord["user"], "name"> };

/** What the accounting files need of each paid order. */
export const SOLD_ORDERS = new OrderCopies(
  "sold_order",
  ({ orderNumber, serviceMode, fiscalNumber, user, items, total, deliveryFee, soldBefore }): BriefOrder => {
    const briefLines = (lines: readonly OrderLine[]) =>
      lines.map(({ id, subtotal, taxRate, taxParts, rewardAmount }) => ({
        id,
        subtotal,
        taxRate,
        ...definedOnly({ taxParts, rewardAmount }),
      }));

    // `soldBefore` keeps its sequence, because `orderAsOf` finds a former version by its index.
    return {
      orderNumber,
      serviceMode,
      ...(fiscalNumber === undefined ? {} : { fiscalNumber }),
      user: { name: user.name },
      items: briefLines(items),
      total,
      deliveryFee,
      ...(soldBefore
        ? {
            soldBefore: soldBefore.map((former) => ({
              items: briefLines(former.items),
              total: former.total,
              deliveryFee: former.deliveryFee,
              refundedItemIds: former.refundedItemIds,
            })),
          }
        : {}),
    };
  },
);
