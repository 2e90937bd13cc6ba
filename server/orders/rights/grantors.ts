import { round2 } from "@/core/lib/money";
import { amountDue } from "@/pricing/orderTotals";
import { definedOnly } from "../../kernel/definedOnly";
import type { OrderLine, OrderRecord } from "../../model";
import { billGrantor, isOnBill } from "../tables/tableBills";
import type { Desk } from "./desk";
import { grantorOf, isGrantedOn } from "./rights";

/** Tills send a discount as the amount that it comes to, and no more than there is to pay. */
function isSameDiscount({ discountType: type, discountValue: value = 0 }: OrderRecord, after: OrderRecord): boolean {
  if (!type) return false;
  if (type === after.discountType && value === after.discountValue) return true;
  const nets = after.items.map(({ subtotal }) => subtotal);
  return round2(amountDue(nets, { discount: { type, value } }).discountAmount) === after.discountAmount;
}

/**
 * Puts on each discount who gave it, for the controls. One that is as it was keeps its name, whoever sends
 * it again. A new one has the name that came with it if that member was there, else the caller's.
 */
export function withGrantors(desk: Desk, before: OrderRecord | null, after: OrderRecord): OrderRecord {
  const grantor = grantorOf(desk, after);
  const wasThere = (id: string | undefined) => id !== undefined && (id === desk.actor?.id || grantor(id) !== undefined);

  const former = before?.items ?? [];
  // With another note or other options, a line comes back under another id.
  const replaced = former.filter(({ id }) => !after.items.some((line) => line.id === id));

  const named = (line: OrderLine): OrderLine => {
    const { lineDiscount } = line;
    if (!lineDiscount) return line;

    const old = [...former.filter(({ id }) => id === line.id), ...replaced].find(
      (each) => each.productId === line.productId && isGrantedOn(each, line),
    );
    const { grantedBy: claimed, ...discount } = lineDiscount;
    const newGrantor = wasThere(claimed) ? claimed : desk.actor?.id;
    const grantedBy = old ? old.lineDiscount?.grantedBy : newGrantor;
    return grantedBy === claimed ? line : { ...line, lineDiscount: { ...discount, ...definedOnly({ grantedBy }) } };
  };

  const items = after.items.map(named);

  const { discountGrantedBy: claimed, discountType: type, discountValue: value = 0 } = after;

  const orderGrantor = () => {
    if (!type) return undefined;
    if (before && isSameDiscount(before, after)) return before.discountGrantedBy;
    if (wasThere(claimed)) return claimed;
    return isOnBill(desk, after, { type, value }) ? billGrantor(desk, after) : desk.actor?.id;
  };

  const discountGrantedBy = orderGrantor();
  if (discountGrantedBy === claimed && items.every((line, index) => line === after.items[index])) return after;

  const { discountGrantedBy: _claimed, ...rest } = after;
  return { ...rest, items, ...definedOnly({ discountGrantedBy }) };
}
