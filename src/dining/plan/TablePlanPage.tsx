import { useCallback, useMemo, useState } from "react";
import { useNavigate } from "react-router";
import { useStore } from "zustand";
import { usePermissions } from "@/core/permissions/usePermissions";
import { roomSummaryText } from "@/floor/planTexts";
import { selectRoomView } from "@/floor/roomView";
import { useOwedElsewhere } from "@/payments/credits/useOwedElsewhere";
import { useServedElsewhere } from "@/register/table/useServedElsewhere";
import { useTablePickerView } from "@/register/table/useTablePickerView";
import { floorPlan } from "@/tables/floor/floorPlan";
import { itemsInRect } from "@/tables/floor/geometry";
import type { RoomLayout } from "@/tables/floor/roomLayouts";
import { useOtherTills } from "@/tables/otherTills/useOtherTills";
import { notedGuests, reservationsByTable } from "@/tables/reservations/tableReservations";
import { useTodayReservations } from "@/tables/reservations/useTodayReservations";
import type { FloorTable } from "@/tables/store/floorData";
import { tableStore } from "@/tables/store/tableStore";
import { byPlanTable, isBillToCollect, isServedElsewhere, unadoptedBills } from "@/tables/sync/externalBills";
import { adoptExternalBill } from "@/tables/sync/tableStatusSync";
import { useNow } from "@/ui/date/useNow";
import { cn } from "@/ui/kit";
import { lazyComponent } from "@/ui/page/lazyComponent";
import { LazyPage } from "@/ui/page/LazyPage";
import { buildTablesToCollect, otherTillsToCollect } from "../bills/tablesToCollect";
import { ClosedTablesDialog } from "./ClosedTablesDialog";
import { NewRoomDialog } from "./NewRoomDialog";
import { OpenTableDialog } from "./OpenTableDialog";
import { OtherTillDialog } from "./OtherTillDialog";
import { PlanHeader } from "./PlanHeader";
import { ServicePlan } from "./ServicePlan";
import { TableRests } from "./TableRests";
import { buildTableStatusRows, type TableStatusRow } from "./tableStatusRows";
import { useActiveTableBills } from "./useActiveTableBills";
import { useActiveZone } from "./useActiveZone";
import { useTableOpening } from "./useTableOpening";

const TICK_MS = 60_000;

/** Counts what the plan shows, whoever serves it. */
const takenText = (rows: readonly TableStatusRow[]) =>
  roomSummaryText(
    rows.filter(({ status }) => status === "occupied" || status === "bill_requested").length,
    rows.filter(({ status }) => status === "bill_requested").length,
    rows.length,
  );
const floorEditor = lazyComponent(() => import("../editor/FloorEditor").then((module) => module.FloorEditor));

/** The dining room during service: who sits where, who waits, and the way to every table. */
export function TablePlanPage() {
  const navigate = useNavigate();
  const { rooms, tables, decor, sessions, history, currentRoomId } = useStore(tableStore);
  const { can } = usePermissions();
  const mayEdit = can("edit_floor_plan");
  const [isEditWanted, setEditWanted] = useState(false);
  // Somebody else may have taken over the till meanwhile.
  const isEditing = isEditWanted && mayEdit;
  const [isNewRoomShown, setNewRoomShown] = useState(false);
  const [found, setFound] = useState<{ table: FloorTable } | null>(null);
  const now = useNow("server", TICK_MS);
  const [view, setView] = useTablePickerView();
  const [isHistoryShown, setHistoryShown] = useState(false);

  const bills = useActiveTableBills();
  const billByTableId = useMemo(() => byPlanTable(bills, tables), [bills, tables]);
  const otherTillByTableId = useOtherTills();
  const owedElsewhere = useOwedElsewhere();
  const onOtherTill = useCallback((table: FloorTable) => otherTillByTableId.get(table.id), [otherTillByTableId]);
  const servedElsewhere = useServedElsewhere(billByTableId);
  const billOf = useCallback((table: FloorTable) => servedElsewhere.get(table.id) ?? null, [servedElsewhere]);
  const takeOver = useCallback(
    (table: FloorTable) => {
      const found = billByTableId.get(table.id);
      const bill = found && !isServedElsewhere(found) ? found : undefined;
      if (bill) adoptExternalBill(table.id, bill);
      return bill !== undefined;
    },
    [billByTableId],
  );
  const { opened, elsewhere, choose, find, cancel, confirm } = useTableOpening(takeOver, onOtherTill);
  const reservations = useTodayReservations(opened?.id);
  const reservationByTableId = useMemo(() => reservationsByTable(reservations, now), [reservations, now]);

  const { currentRoom, tablesInRoom, decorInRoom } = useMemo(
    () => selectRoomView(rooms, currentRoomId, tables, decor, sessions),
    [rooms, currentRoomId, tables, decor, sessions],
  );
  const [zone, showZone] = useActiveZone(currentRoom);

  const roomRows = useMemo(
    () => buildTableStatusRows(tablesInRoom, { sessions, reservationByTableId, history, billOf }, now),
    [tablesInRoom, sessions, reservationByTableId, history, billOf, now],
  );
  const rows = useMemo(() => {
    if (!zone) return roomRows;
    const shown = new Set(itemsInRect(tablesInRoom, zone).map(({ id }) => id));
    return roomRows.filter(({ id }) => shown.has(id));
  }, [zone, tablesInRoom, roomRows]);

  const toCollect = useMemo(() => {
    const asked = unadoptedBills(bills.filter(isBillToCollect), tables, sessions);
    const lists = [
      buildTablesToCollect(tables, sessions),
      asked,
      otherTillsToCollect(otherTillByTableId, asked, { tables, sessions }),
      owedElsewhere,
    ];

    return lists.reduce((count, { length }) => count + length, 0);
  }, [tables, sessions, bills, otherTillByTableId, owedElsewhere]);

  const handleNewRoomConfirm = (name: string, layout: { kind: RoomLayout; count: number } | null) => {
    const id = floorPlan.addRoom(name);
    if (layout) floorPlan.applyRoomLayout(id, layout.kind, layout.count);
    setNewRoomShown(false);
    setEditWanted(true);
  };

  const toggleEditing = () => {
    setFound(null);
    setEditWanted(!isEditing);
  };

  return (
    <div
      // Held sideways, a phone has one line for all the controls: the rooms, then the header's.
      className={cn(
        "flex h-full flex-col bg-background text-main",
        !isEditing && "sideways:grid sideways:grid-cols-[minmax(0,1fr)_auto] sideways:grid-rows-[auto_minmax(0,1fr)]",
      )}
    >
      <PlanHeader
        summary={takenText(roomRows)}
        view={view}
        onView={setView}
        onFind={isEditing ? (table) => setFound({ table }) : find}
        toCollect={toCollect}
        onCollect={() => void navigate("/tables/bills")}
        onHistory={() => setHistoryShown(true)}
        isEditing={isEditing}
        {...(mayEdit ? { onEdit: toggleEditing } : {})}
      />
      <TableRests />
      {isEditing ? (
        <LazyPage
          component={floorEditor}
          props={{
            reservationByTableId,
            billOf,
            activeZoneId: zone?.id ?? null,
            onZone: showZone,
            onAddRoom: () => setNewRoomShown(true),
            found,
          }}
        />
      ) : (
        <ServicePlan
          view={view}
          rooms={rooms}
          tables={tables}
          onRoom={floorPlan.setCurrentRoom}
          {...(mayEdit ? { onAddRoom: () => setNewRoomShown(true) } : {})}
          zone={zone}
          onZone={showZone}
          rows={rows}
          now={now}
          currentRoom={currentRoom}
          tablesInRoom={tablesInRoom}
          decorInRoom={decorInRoom}
          sessions={sessions}
          reservationByTableId={reservationByTableId}
          billOf={billOf}
          onTableClick={choose}
        />
      )}
      {isNewRoomShown && (
        <NewRoomDialog
          roomCount={rooms.length}
          onCancel={() => setNewRoomShown(false)}
          onConfirm={handleNewRoomConfirm}
        />
      )}
      {opened && (
        <OpenTableDialog
          key={opened.id}
          tableName={opened.name}
          reservation={reservationByTableId.get(opened.id)}
          noted={notedGuests(reservations, opened.id, tables, now)}
          owed={owedElsewhere.filter(({ tableId }) => tableId === opened.id)}
          onCancel={cancel}
          onOpen={confirm}
        />
      )}
      {elsewhere && <OtherTillDialog {...elsewhere} onClose={cancel} />}
      {isHistoryShown && <ClosedTablesDialog onClose={() => setHistoryShown(false)} />}
    </div>
  );
}
