import { useCallback, useState } from "react";
import { useNavigate } from "react-router";
import { reportError } from "@/core/errors/reportError";
import { guardedNavigate } from "@/ui/unsaved";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import type { Reservation } from "../reservations/reservation";
import { updateReservation } from "../reservations/reservationsClient";

export interface TableOpening {
  /** The table whose guests are being counted. */
  opened: FloorTable | null;
  /** A touch on a table: to its screen, or to the question how many sit down. */
  choose: (table: FloorTable) => void;
  /** A table that was looked for by its name: its guests want to pay. */
  find: (table: FloorTable) => void;
  cancel: () => void;
  /** `seated` is the reservation whose guests these are. */
  confirm: (covers: number, seated: Reservation | null) => void;
}

/** `takeOver` brings a table that a waiter serves with the app to this till, and says whether there was one. */
export function useTableOpening(takeOver: (table: FloorTable) => boolean): TableOpening {
  const navigate = useNavigate();
  const [opened, setOpened] = useState<FloorTable | null>(null);

  const open = useCallback(
    (table: FloorTable, query: string) => {
      if (tableStore.getState().sessions[table.id] || takeOver(table)) guardedNavigate(() => void navigate(`/tables/${table.id}${query}`));
      else setOpened(table);
    },
    [navigate, takeOver],
  );

  return {
    opened,
    choose: useCallback((table) => open(table, ""), [open]),
    find: useCallback((table) => open(table, "?pay=1"), [open]),
    cancel: useCallback(() => setOpened(null), []),
    confirm: (covers, seated) => {
      if (!opened) return;
      const { openSession, currentFloorId } = tableStore.getState();
      // The server may have given the table its id while the guests were counted.
      const id = currentFloorId(opened.id);
      openSession(id, covers);
      if (seated) updateReservation(seated.id, { status: "SEATED" }).catch((error: unknown) => reportError("TablePlanPage:updateReservation", error));
      setOpened(null);
      void navigate(`/tables/${id}`);
    },
  };
}
