import { businessStore } from "@/core/business/businessStore";
import { reportError } from "@/core/errors/reportError";
import { runsSessionTasks } from "@/core/lib/windowRole";
import { trainingModeStore } from "@/core/training/trainingMode";
import type { ReservationChanges } from "@/tables/reservations/reservation";
import { visitOf } from "@/tables/rules/sessions";
import type { TableData, TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";

type Tables = Pick<TableData, "sessions" | "history">;

/** What has become of guests who are no longer at their table; nothing when another till goes on with them. */
function whatBecameOf(guests: TableSession, { sessions, history }: Tables): ReservationChanges | undefined {
  const visit = visitOf(guests);
  const now = Object.values(sessions).find(
    (session) => visitOf(session) === visit || session.joinedVisits?.includes(visit),
  );

  if (now) return { tableId: now.tableId };

  const end = history.find(({ tableId, openedAt }) => tableId === guests.tableId && openedAt === guests.openedAt);
  // A table that was opened by mistake is still kept for whoever is expected there.
  return end && { status: end.itemCount > 0 ? "COMPLETED" : "CONFIRMED" };
}

async function tellReservations(
  { tableId, openedAt, reservation: known }: TableSession,
  changes: ReservationChanges,
): Promise<void> {
  const [{ updateReservation }, { listGuests }, { isReservationDue }] = await Promise.all([
    import("@/tables/reservations/reservationsClient"),
    import("@/tables/reservations/listGuests"),
    import("@/tables/reservations/tableReservations"),
  ]);

  for (const reservation of await listGuests(new Date(openedAt))) {
    if (reservation.tableId !== tableId || reservation.status !== "SEATED") continue;
    // The next guests may have been seated while these were still paying.
    const isTheirs = reservation.id === known?.id ? known.isTheirs : isReservationDue(reservation, new Date(openedAt));

    if (isTheirs) await updateReservation(reservation.id, changes);
  }
}

/**
 * Whoever was seated on a reservation holds the table on every till's plan, until they leave it. The till that served
 * them says so: a plain server does not know who sits where.
 */
export function startFollowingSeatedGuests(): () => void {
  return tableStore.subscribe((state, before) => {
    if (state.sessions === before.sessions || !businessStore.getState().features.reservations) return;
    if (!runsSessionTasks() || trainingModeStore.getState().isTraining) return;

    for (const guests of Object.values(before.sessions)) {
      const changes = state.sessions[guests.tableId] ? undefined : whatBecameOf(guests, state);
      if (changes)
        tellReservations(guests, changes).catch((error: unknown) => reportError("tablePlan:guestsLeft", error));
    }
  });
}
