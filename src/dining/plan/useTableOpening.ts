import { useCallback, useState } from "react";
import { useNavigate } from "react-router";
import { reportError } from "@/core/errors/reportError";
import { floorPlan } from "@/tables/floor/floorPlan";
import type { OtherTillsTable } from "@/tables/otherTills/otherTills";
import { updateReservation } from "@/tables/reservations/reservationsClient";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableReservation } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { guardedNavigate } from "@/ui/unsaved";

interface Elsewhere {
  table: OtherTillsTable;
  /** What the table's screen is to do once it is here. */
  query: string;
}

export interface TableOpening {
  /** The table whose guests are being counted. */
  opened: FloorTable | null;
  /** The table of another till that somebody came to. */
  elsewhere: Elsewhere | null;
  /** A touch on a table: to its screen, or to the question how many sit down. */
  choose: (table: FloorTable) => void;
  /** A table that was looked for by its name: its guests want to pay. */
  find: (table: FloorTable) => void;
  cancel: () => void;
  /** `reservation`: the one that the table is kept for, and whether these are its guests. */
  confirm: (covers: number, reservation?: TableReservation) => void;
}

/**
 * `takeOver` brings a table that a waiter serves with the app to this till, and says whether there was one;
 * `onOtherTill` knows those of the other tills.
 */
export function useTableOpening(
  takeOver: (table: FloorTable) => boolean,
  onOtherTill: (table: FloorTable) => OtherTillsTable | undefined,
): TableOpening {
  const navigate = useNavigate();
  const [opened, setOpened] = useState<FloorTable | null>(null);
  const [elsewhere, setElsewhere] = useState<Elsewhere | null>(null);

  const open = useCallback(
    (table: FloorTable, query: string) => {
      const isHere = tableStore.getState().sessions[table.id] !== undefined;
      const other = isHere ? undefined : onOtherTill(table);
      if (other) setElsewhere({ table: other, query });
      else if (isHere || takeOver(table)) guardedNavigate(() => void navigate(`/tables/${table.id}${query}`));
      else setOpened(table);
    },
    [navigate, takeOver, onOtherTill],
  );

  return {
    opened,
    elsewhere,
    choose: useCallback((table) => open(table, ""), [open]),
    find: useCallback((table) => open(table, "?pay=1"), [open]),
    cancel: useCallback(() => {
      setOpened(null);
      setElsewhere(null);
    }, []),
    confirm: (covers, reservation) => {
      if (!opened) return;

      const { openSession, sessions } = tableStore.getState();
      // The server may have given the table its id while the guests were counted.
      const id = floorPlan.currentFloorId(opened.id);
      const table = { ...opened, id };
      // And a colleague may have seated them on another till: here they would get a second bill.
      const other = sessions[id] ? undefined : onOtherTill(table);

      if (other) {
        setOpened(null);
        setElsewhere({ table: other, query: "" });
        return;
      }

      if (sessions[id] || !takeOver(table)) openSession(id, covers, reservation);
      if (reservation?.isTheirs)
        updateReservation(reservation.id, { status: "SEATED" }).catch((error: unknown) =>
          reportError("TablePlanPage:updateReservation", error),
        );
      setOpened(null);
      void navigate(`/tables/${id}`);
    },
  };
}
