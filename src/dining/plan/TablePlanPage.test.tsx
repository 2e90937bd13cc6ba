import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { MemoryRouter, Route, Routes, useLocation } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { instantOf, wallClockOf } from "@/core/time";
import { floorPlan } from "@/tables/floor/floorPlan";
import { readOtherTills } from "@/tables/otherTills/otherTills";
import { tableStore } from "@/tables/store/tableStore";
import { saveTableViewMode } from "@/tables/store/tableViewMode";
import { keepStrayPressesOut } from "@/ui/keyboard";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { startFollowingSeatedGuests } from "./seatedGuests";
import { TablePlanPage } from "./TablePlanPage";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  await businessStore.getState().loadConfig();
});
beforeEach(async () => {
  saveTableViewMode("list");
  tableStore.setState({ sessions: {}, history: [], currentRoomId: "salle" });
  await floorPlan.loadFloorPlanFromBackend();
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

const reservations = () => kinds(backEnd.context.store).reservations;

/** Guests for a table in so many minutes. */
const expectGuests = (minutes: number, tableId: string | null, notes: string | null = null) => {
  const date = new Date(Date.now() + minutes * 60_000).toISOString();

  return reservations().create(COMPTOIR.id, {
    customerName: "Martin",
    customerPhone: null,
    customerEmail: null,
    date,
    partySize: 6,
    status: "CONFIRMED",
    source: "PHONE",
    notes,
    tableId,
    createdAt: date,
  }).id;
};

const Address = () => <output>{useLocation().pathname + useLocation().search}</output>;
const open = () =>
  render(
    <MemoryRouter initialEntries={["/tables"]}>
      <Routes>
        <Route path="/tables" element={<TablePlanPage />} />
        <Route path="*" element={<Address />} />
      </Routes>
    </MemoryRouter>,
  );

it("proposes the covers of the guests who are expected, and seats them", async () => {
  const id = expectGuests(1, "table-8");
  open();
  fireEvent.click(await screen.findByRole("button", { name: /^8.*Réservée/ }));
  const dialog = within(screen.getByRole("dialog", { name: "Ouverture de table" }));
  expect(dialog.getByText(/Martin —/)).toBeTruthy();
  fireEvent.click(dialog.getByRole("button", { name: "Un couvert de moins" }));
  fireEvent.click(dialog.getByRole("button", { name: "Ouvrir la table" }));
  expect(screen.getByText("/tables/table-8")).toBeTruthy();
  expect(tableStore.getState().sessions["table-8"]?.couverts).toBe(5);
  await waitFor(() => expect(reservations().get(COMPTOIR.id, id).status).toBe("SEATED"));
});

it("tells whoever opens the table what its guests said when they booked", async () => {
  expectGuests(1, "table-2", "Allergie aux noix");
  open();
  fireEvent.click(await screen.findByRole("button", { name: /^2.*Réservée/ }));
  within(screen.getByRole("dialog")).getByText("Allergie aux noix");
});

it("tells what a colleague has noted since the plan was opened", async () => {
  for (const { id: other } of reservations().list(COMPTOIR.id)) reservations().remove(COMPTOIR.id, other);
  expectGuests(1, "table-8");
  open();
  await screen.findByRole("button", { name: /^8.*Réservée/ });
  expectGuests(1, "table-2", "Allergie aux noix");
  fireEvent.click(screen.getByRole("button", { name: /^2.*Libre/ }));
  await within(screen.getByRole("dialog")).findByText("Allergie aux noix");
});

it("tells what all have said who may sit down there now, each with the time, and nothing of others", async () => {
  for (const { id: other } of reservations().list(COMPTOIR.id)) reservations().remove(COMPTOIR.id, other);
  expectGuests(1, "table-2", "Gâteau");
  expectGuests(50, "table-2", "Allergie aux noix");
  expectGuests(-30, null, "Sans gluten");
  expectGuests(10, null, "Chaise haute");
  expectGuests(20, "on another device's own plan", "Végane");
  expectGuests(15, null);
  expectGuests(90, null, "Bien plus tard");
  expectGuests(-90, null, "Jamais venus");
  expectGuests(5, "table-3", "Une autre table");
  reservations().patch(COMPTOIR.id, expectGuests(5, null, "Partis"), { status: "COMPLETED" });
  open();
  fireEvent.click(await screen.findByRole("button", { name: /^2.*Réservée/ }));
  const told = within(screen.getByRole("dialog")).getAllByRole("listitem");
  expect(told.map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^\d\d:\d\d Martin : Allergie aux noix$/),
    expect.stringContaining("Chaise haute"),
    expect.stringContaining("Végane"),
    expect.stringContaining("Sans gluten"),
  ]);
  screen.getByText("Gâteau");
});

it("keeps the table of guests who were shown to it, until they leave", async () => {
  const stop = startFollowingSeatedGuests();
  for (const { id: other } of reservations().list(COMPTOIR.id)) reservations().remove(COMPTOIR.id, other);
  const id = expectGuests(1, "table-4");
  const status = () => reservations().get(COMPTOIR.id, id).status;
  reservations().patch(COMPTOIR.id, id, { status: "SEATED" });
  open();
  fireEvent.click(await screen.findByRole("button", { name: /^4.*Occupée.*6/ }));
  expect(screen.getByText(/^1 occupee · /)).toBeTruthy();
  fireEvent.click(screen.getByRole("button", { name: "Ouvrir la table" }));
  const { addItem, closeSession, transferSession } = tableStore.getState();
  expect(tableStore.getState().sessions["table-4"]?.couverts).toBe(6);

  // They would rather sit by the window.
  transferSession("table-4", "table-3");
  await waitFor(() => expect(reservations().get(COMPTOIR.id, id).tableId).toBe("table-3"));
  closeSession("table-3");
  // Nobody has ordered: it was opened too early.
  await waitFor(() => expect(status()).toBe("CONFIRMED"));
  reservations().patch(COMPTOIR.id, id, { status: "SEATED" });
  tableStore.getState().openSession("table-3", 6);
  addItem("table-3", { menuItemId: "frites", name: "Frites", price: 5 });
  cleanup();
  open();
  closeSession("table-3");
  await waitFor(() => expect(status()).toBe("COMPLETED"));
  await screen.findByRole("button", { name: /^3.*Libre/ });
  stop();
});

it("leaves the guests who are seated there next, when those before them leave", async () => {
  const stop = startFollowingSeatedGuests();
  const id = expectGuests(1, "table-5");
  const { addItem, closeSession } = tableStore.getState();
  open();
  fireEvent.click(await screen.findByRole("button", { name: /^5.*Réservée/ }));
  fireEvent.click(screen.getByRole("switch", { name: "Ces clients sont arrivés" }));
  fireEvent.click(screen.getByRole("button", { name: "Ouvrir la table" }));
  addItem("table-5", { menuItemId: "frites", name: "Frites", price: 5 });
  reservations().patch(COMPTOIR.id, id, { status: "SEATED" });
  cleanup();
  open();
  let answers = 0;

  backEnd.faults.dropAnswer = ({ url }) => {
    if (url.includes("/reservations")) answers += 1;
    return false;
  };

  closeSession("table-5");
  await waitFor(() => expect(answers).toBeGreaterThan(1));
  await screen.findByRole("button", { name: /^5.*Occupée.*6/ });
  expect(reservations().get(COMPTOIR.id, id).status).toBe("SEATED");
  stop();
});

it("shows who is expected soon after the server failed to say", async () => {
  expectGuests(1, "table-6");
  let lost = 0;
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/reservations") && ++lost > 0;
  open();
  await waitFor(() => expect(lost).toBeGreaterThan(0));
  backEnd.faults.dropAnswer = () => false;
  expect(screen.queryByRole("button", { name: /^6.*Réservée/ })).toBeNull();
  await screen.findByRole("button", { name: /^6.*Réservée/ });
});

it("shows a reservation that is taken on another till while the plan is looked at", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  let answers = 0;

  backEnd.faults.dropAnswer = ({ url }) => {
    if (url.includes("/reservations")) answers += 1;
    return false;
  };

  open();
  await vi.waitFor(() => expect(answers).toBeGreaterThan(0));
  expectGuests(1, "table-7");
  await act(() => vi.advanceTimersByTime(60_000));
  await vi.waitFor(() => screen.getByRole("button", { name: /^7.*Réservée/ }));
  vi.useRealTimers();
});

it("keeps the table of those who came before midnight", async () => {
  const { timeZone } = businessStore.getState();
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({
    toFake: ["Date"],
    now: instantOf(wallClockOf(new Date(), timeZone).date, 24 * 60 + 30, timeZone),
  });
  const id = expectGuests(-120, "table-7");
  reservations().patch(COMPTOIR.id, id, { status: "SEATED" });
  open();
  await screen.findByRole("button", { name: /^7.*Occupée.*6/ });
});

it("leaves the evening's reservation alone when others eat there before", async () => {
  // Whatever the hour of the test, not yet due, and still today, which has 23 hours once a year.
  const { timeZone } = businessStore.getState();
  const now = new Date();
  const minutes = (instantOf(wallClockOf(now, timeZone).date, 1438, timeZone).getTime() - now.getTime()) / 60_000;
  if (minutes < 65) return;

  const id = expectGuests(minutes, "table-9");
  open();
  fireEvent.click(await screen.findByRole("button", { name: /^9.*Réservée/ }));
  fireEvent.click(screen.getByRole("button", { name: "Ouvrir la table" }));
  await screen.findByText("/tables/table-9");
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(reservations().get(COMPTOIR.id, id).status).toBe("CONFIRMED");
});

it("finds a table of any room, and takes its guests to the payment", async () => {
  tableStore.getState().openSession("table-t2", 3);
  open();
  expect(screen.queryByRole("button", { name: /^T2/ })).toBeNull();
  const search = screen.getByPlaceholderText("Rechercher une table...");
  fireEvent.change(search, { target: { value: " t2" } });
  fireEvent.click(await screen.findByRole("button", { name: /^T2/ }));
  await screen.findByText("/tables/table-t2?pay=1");
});

it("opens no table that a colleague's order brings under a finger on its way to another one", async () => {
  open();
  await screen.findByRole("button", { name: /^8.*Libre/ });
  const rows = () => screen.getAllByRole("button", { name: /Libre|Occupée/ });
  const clock = vi.spyOn(performance, "now").mockReturnValue(10_000);
  // One below the other, as a screen has them.
  vi.spyOn(HTMLElement.prototype, "getBoundingClientRect").mockImplementation(function (this: HTMLElement) {
    return new DOMRect(0, 60 * rows().indexOf(this), 390, 56);
  });
  document.elementFromPoint = (_x, y) => rows()[Math.floor(y / 60)] ?? null;
  const stop = keepStrayPressesOut();
  onTestFinished(() => {
    stop();
    vi.restoreAllMocks();
  });

  const touch = (y: number) => {
    const row = document.elementFromPoint(10, y) ?? expect.fail();
    const finger = { clientX: 10, clientY: y, pointerId: 1, detail: 1 };
    for (const event of ["pointerDown", "pointerUp", "click"] as const) fireEvent[event](row, finger);
    return screen.queryByRole("dialog")?.textContent;
  };

  const aimed = rows()[2]?.textContent;
  act(() => tableStore.getState().openSession("table-8", 2));
  expect(rows()[2]?.textContent).not.toBe(aimed);
  expect(touch(150)).toBeUndefined();
  // Whoever has seen the list as it is by now means what is there.
  clock.mockReturnValue(10_500);
  expect(touch(150)).toContain("Ouverture de table");
});

it("shows a part of the room until another room is looked at", async () => {
  floorPlan.updateRoom("salle", { zones: [{ id: "z", name: "Fenêtre", x: 0, y: 0, width: 150, height: 150 }] });
  open();
  fireEvent.click(screen.getByRole("button", { name: "Fenêtre" }));
  expect([screen.queryByRole("button", { name: /^1\b/ }), screen.queryByRole("button", { name: /^9\b/ })]).toEqual([
    expect.anything(),
    null,
  ]);
  fireEvent.click(screen.getByRole("button", { name: /^Terrasse/ }));
  fireEvent.click(screen.getByRole("button", { name: /^Salle\s*\d/ }));
  expect(screen.getByRole("button", { name: /^9\b/ })).toBeTruthy();
});

it("takes over a table that a waiter serves with the app", async () => {
  const waiter = demoClient(backEnd, "lea");
  const { id } = (await waiter("POST", "/api/waiter/bills", { tableId: "table-5", covers: 3 })).body.data.bill;
  await waiter("POST", `/api/waiter/bills/${id}/orders`, {
    items: [{ productId: "frites", quantity: 2 }],
    idempotencyKey: "plan-1",
  });
  open();
  fireEvent.click(await screen.findByRole("button", { name: /^5.*Occupée · Serveur.*3\/4/ }));
  await screen.findByText("/tables/table-5");
  expect(tableStore.getState().sessions["table-5"]).toMatchObject({
    couverts: 3,
    externalBillIds: [id],
    items: [{ quantity: 2 }],
  });
});

it("opens no second bill for guests whom a colleague seats on another till while they are counted here", async () => {
  backEnd.knowAdditions();
  open();
  fireEvent.click(await screen.findByRole("button", { name: /^10\b/ }));
  const openedAt = new Date().toISOString();
  const session = { items: [], openedAt, couverts: 4, status: "open", tableId: "table-10", visitId: "visit" };
  const table = {
    sessionId: "visit",
    joinedIds: [],
    tableId: "table-10",
    tableName: "10",
    revision: 1,
    status: "OPEN",
    covers: 4,
    openedAt,
    orderIds: [],
    taken: 0,
    left: 17.8,
    session,
  };
  const terrace = demoClient(backEnd, "lea", "terrace");
  await terrace("PUT", "/api/admin/table-holds", {
    deviceId: "terrace",
    tables: [table],
    closed: [],
    known: [],
    givenUp: [],
    received: [],
    revision: 0,
  });
  await act(readOtherTills);
  fireEvent.click(screen.getByRole("button", { name: "Ouvrir la table" }));
  await screen.findByText(/^Ouverte sur/);
  expect(tableStore.getState().sessions["table-10"]).toBeUndefined();
});

it("makes the first room of a restaurant that wants its first table", async () => {
  tableStore.setState({ rooms: [], tables: [], decor: [], currentRoomId: null });
  open();
  fireEvent.click(screen.getByRole("button", { name: "Editer le plan" }));
  fireEvent.click(await screen.findByRole("button", { name: "Ajouter une table" }));
  fireEvent.click(screen.getByRole("button", { name: "Creer et editer" }));
  const { rooms, tables } = tableStore.getState();
  expect(rooms).toMatchObject([{ name: "Salle 1" }]);
  expect(tables.map(({ roomId }) => roomId)).toEqual(Array(8).fill(rooms[0]?.id));
});
