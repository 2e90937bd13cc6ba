import { uuid } from "@/core/lib/ids";
import type { LineDiscount } from "@/core/orders/order";
import { authStore } from "@/core/session/authStore";
import { currentTime } from "@/core/time/clock";
import type { Staff } from "@/tables/rules/sessions";
import type { TableDiscount, TableEvent, TableSession } from "./tableData";

/** Who is at the till, as table sessions and their events name people. */
export function currentStaff(): Staff | null {
  const { user } = authStore.getState();
  return user ? { id: user.id, name: user.name || user.email } : null;
}

/**
 * A discount with whoever is at the till as the one who grants it: a cashier without that right may send and collect it
 * later.
 */
export function grantedNow<T extends LineDiscount | TableDiscount | null>(discount: T): T {
  const staff = currentStaff();
  return discount && staff ? { ...discount, grantedBy: staff.id } : discount;
}

/** The session in the hands of this person, with an event that says so. */
export function takenOver(
  session: TableSession,
  staff: Staff,
  { type, fromName }: Pick<TableEvent, "type" | "fromName">,
): TableSession {
  const event: TableEvent = {
    id: uuid(),
    type,
    fromName,
    toName: staff.name,
    toId: staff.id,
    byName: staff.name,
    at: currentTime().toISOString(),
  };

  return { ...session, servedBy: staff, handoffs: [...(session.handoffs ?? []), event] };
}

/** The session with whoever is at the till as its holder; a change of hands leaves an event. */
export function stampCurrentUser(session: TableSession): TableSession {
  const staff = currentStaff();
  if (!staff || session.servedBy?.id === staff.id) return session;

  return session.servedBy
    ? takenOver(session, staff, { type: "CASHIER_CHANGED", fromName: session.servedBy.name })
    : { ...session, servedBy: staff };
}
