import { expect, it } from "vitest";
import { type Reservation, toReservationTimestamp } from "@/tables/reservations/reservation";
import { isReservationDue, reservationsByTable } from "@/tables/reservations/tableReservations";
import type { FloorTable } from "@/tables/store/floorData";
import type { TableSession } from "@/tables/store/tableData";
import { buildTableStatusRows, statusPillText, statusTone, type StatusSources } from "./tableStatusRows";

const now = new Date("2026-06-15T18:00:00.000Z");
const ago = (minutes: number) => new Date(now.getTime() - minutes * 60_000).toISOString();
const table = (name: string): FloorTable => ({
  id: name,
  name,
  seats: 4,
  roomId: "r",
  x: 0,
  y: 0,
  width: 110,
  height: 110,
  shape: "rect",
});
const session = (tableId: string, minutes: number, more: Partial<TableSession> = {}): TableSession => ({
  tableId,
  couverts: 2,
  items: [],
  openedAt: ago(minutes),
  orders: [],
  payments: [],
  ...more,
});
const line = (price: number, quantity: number, paidQuantity: number) => ({
  id: "l",
  menuItemId: "m",
  name: "Plat",
  price,
  quantity,
  paidQuantity,
  sent: true,
});
const reservation = (id: string, time: string, tableId: string | null = "T3"): Reservation => ({
  id,
  customerName: "Martin",
  date: "2026-06-15",
  time,
  partySize: 4,
  status: "CONFIRMED",
  source: "PHONE",
  tableId,
  createdAt: "",
});

const sources: StatusSources = {
  sessions: {
    T10: session("T10", 95),
    T2: session("T2", 89, { items: [line(10.05, 3, 1)] }),
    T9: session("T9", 200, { billRequestedAt: ago(12) }),
  },
  reservationByTableId: new Map([["T3", reservation("1", "20:30")]]),
  history: [
    {
      id: "1",
      tableId: "T1",
      tableName: "T1",
      couverts: 2,
      openedAt: ago(90),
      closedAt: ago(30),
      closeReason: "paid",
      itemCount: 1,
      revenue: 5,
    },
    {
      id: "2",
      tableId: "T1",
      tableName: "T1",
      couverts: 2,
      openedAt: ago(190),
      closedAt: ago(130),
      closeReason: "paid",
      itemCount: 1,
      revenue: 5,
    },
  ],
  billOf: ({ id }) =>
    id === "T4"
      ? { status: "BILL_REQUESTED", covers: 3, remainingAmount: 42, billRequestedAt: ago(12) }
      : id === "T5"
        ? { status: "OPEN", covers: 1, remainingAmount: 0 }
        : null,
};

it("lists the tables by who waits, each with how long", () => {
  const rows = buildTableStatusRows(["T1", "T10", "T2", "T3", "T4", "T5", "T6", "T9"].map(table), sources, now);
  expect(rows.map((row) => [row.name, statusPillText(row, now), statusTone(row)])).toEqual([
    ["T4", "Addition · Serveur · 12min", "warning"],
    ["T9", "Addition · 12min", "warning"],
    ["T2", "Occupée · 1h29", "info"],
    ["T5", "Occupée · Serveur", "info"],
    ["T10", "Traîne · 5min", "error"],
    ["T3", "Réservée", "info"],
    ["T1", "Libre · 30min", "neutral"],
    ["T6", "Libre", "neutral"],
  ]);
  expect(rows[2]).toMatchObject({ itemCount: 2, remaining: 20.1 });
  expect(rows[0]).toMatchObject({ couverts: 3, remaining: 42, itemCount: 0 });
  expect(rows[5]?.reservationLabel).toBe("20:30 · 4 pers. · Martin");
  // Its guests have paid, and the server has not answered yet.
  const paid = { T2: session("T2", 89, { items: [line(10.05, 3, 1)], booking: { orders: [] } }) };
  expect(buildTableStatusRows([table("T2")], { ...sources, sessions: paid }, now)).toMatchObject([
    { status: "occupied", remaining: 0 },
  ]);
});

it("names the reservation that a table is kept for next, and tells its guests from those who come before", () => {
  const at = (time: string) => new Date(toReservationTimestamp("2026-06-15", time));
  const list = [reservation("noon", "12:00"), reservation("evening", "20:30"), reservation("nowhere", "20:30", null)];
  const keptAt = (time: string, all = list) => reservationsByTable(all, at(time)).get("T3")?.id;
  expect(["12:30", "13:01", "21:30", "21:31", "23:59"].map((time) => keptAt(time))).toEqual([
    "noon",
    "evening",
    "evening",
    undefined,
    undefined,
  ]);

  // Who sits there holds the table, until the next guests are due.
  const seated = { ...reservation("first", "19:00"), status: "SEATED" as const };
  const evening = [
    reservation("second", "20:45"),
    seated,
    { ...reservation("gone", "19:30"), status: "NO_SHOW" as const },
  ];

  expect(["18:45", "20:44", "20:45", "22:01"].map((time) => keptAt(time, evening))).toEqual([
    "first",
    "first",
    "second",
    undefined,
  ]);
  expect(keptAt("22:00", [seated])).toBe("first");
  expect(keptAt("22:01", [seated])).toBeUndefined();
  expect(
    ["12:00", "19:29", "19:30", "21:30", "21:31"].map((time) =>
      isReservationDue(reservation("evening", "20:30"), at(time)),
    ),
  ).toEqual([false, false, true, true, false]);
});
