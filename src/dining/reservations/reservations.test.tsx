import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { IDBFactory } from "fake-indexeddb";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { replayAdminMutations } from "@/core/adminQueue/adminMutations";
import { businessStore } from "@/core/business/businessStore";
import { notifStore } from "@/core/notify/notifStore";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import type { NewReservation } from "@/tables/reservations/reservation";
import { createReservation, listReservations, updateReservation } from "@/tables/reservations/reservationsClient";
import { todayKey } from "@/ui/date";
import { UnsavedChangesDialog } from "@/ui/unsaved";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { reservationFormDefaults } from "./reservationForm";
import { ReservationsPage } from "./ReservationsPage";

let backEnd: BackEnd;
let answer: (url: string, method: string) => number | undefined = () => undefined;
let delay: (url: string) => number = () => 0;
const stored = () => kinds(backEnd.context.store).reservations.list(COMPTOIR.id);

beforeAll(async () => {
  globalThis.indexedDB = new IDBFactory();
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("preHandler", async (request, reply) => {
        await new Promise((resolve) => setTimeout(resolve, delay(request.url)));
        const status = answer(request.url, request.method);
        if (status) return reply.status(status).send({ message: "Refus" });
      });
    },
  });
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
});
beforeEach(() => {
  for (const { id } of stored()) kinds(backEnd.context.store).reservations.remove(COMPTOIR.id, id);
});
afterEach(() => {
  cleanup();
  answer = () => undefined;
  delay = () => 0;
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

const guests = (customerName: string, changes: Partial<NewReservation> = {}): NewReservation => ({
  customerName,
  date: todayKey(),
  time: "20:30",
  partySize: 4,
  source: "PHONE",
  ...changes,
});
const namesOn = async (date: string) =>
  (await listReservations({ date })).data.map(({ customerName, time }) => `${customerName} ${time}`);
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

it("keeps what was taken while the server was away, once, on its day and at its time", async () => {
  await createReservation(guests("Petit", { date: "2026-06-15", time: "00:30" }));
  expect(await namesOn("2026-06-15")).toEqual(["Petit 00:30"]);
  await backEnd.stop();
  const { data } = await createReservation(guests("Martin", { date: "2026-06-15" }));
  await updateReservation(data.id, { partySize: 6 });
  expect((await namesOn("2026-06-15")).sort()).toEqual(["Martin 20:30", "Petit 00:30"]);
  expect(await namesOn("2026-06-14")).toEqual([]);
  await backEnd.restart();
  await vi.waitFor(async () => {
    await replayAdminMutations();
    expect(stored()).toMatchObject([{ customerName: "Petit" }, { customerName: "Martin", partySize: 6 }]);
  });
  expect(await namesOn("2026-06-15")).toEqual(["Petit 00:30", "Martin 20:30"]);
  await backEnd.stop();
  // The copy under the temporary id is gone.
  expect(await namesOn("2026-06-15")).toHaveLength(2);
  await backEnd.restart();
});

it("seats, edits and says what was not saved", async () => {
  const { data } = await createReservation(guests("Martin", { phone: "0612345678" }));
  render(<ReservationsPage />);
  answer = (_url, method) => (method === "PUT" ? 422 : undefined);
  fireEvent.click(await screen.findByRole("button", { name: "Installer" }));
  await waitFor(() => expect(toasts()).toEqual(["Refus"]));
  answer = () => undefined;
  fireEvent.click(screen.getByRole("button", { name: "Installer" }));
  await waitFor(() => expect(screen.queryByRole("button", { name: "Installer" })).toBeNull());

  fireEvent.click(screen.getByRole("button", { name: /^Martin/ }));
  const dialog = within(await screen.findByRole("dialog", { name: "Modifier la reservation" }));
  fireEvent.change(dialog.getByLabelText("Telephone"), { target: { value: "" } });
  fireEvent.change(dialog.getByLabelText("Nombre de personnes *"), { target: { value: "5" } });
  // Meanwhile, on another till.
  await updateReservation(data.id, { notes: "Anniversaire", status: "COMPLETED" });
  answer = (_url, method) => (method === "PUT" ? 422 : undefined);
  fireEvent.click(dialog.getByRole("button", { name: "Modifier" }));
  await waitFor(() => expect(toasts()).toHaveLength(2));
  expect((dialog.getByLabelText("Nombre de personnes *") as HTMLInputElement).value).toBe("5");
  answer = () => undefined;
  fireEvent.click(dialog.getByRole("button", { name: "Modifier" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  expect(stored()).toMatchObject([
    { customerName: "Martin", customerPhone: null, partySize: 5, notes: "Anniversaire", status: "COMPLETED" },
  ]);
});

it("shows the chosen day's list, whichever answer comes last", async () => {
  const day = new Date().getDate() === 15 ? 16 : 15;
  const other = `${todayKey().slice(0, 8)}${day}`;
  await createReservation(guests("Aujourd'hui"));
  await createReservation(guests("Plus tard", { date: other }));
  delay = (url) => (url.includes(todayKey()) ? 300 : 0);
  render(<ReservationsPage />);
  fireEvent.click(screen.getByRole("button", { name: "Date" }));
  fireEvent.click((await screen.findAllByRole("button", { name: new RegExp(`\\b${day}\\b`) }))[0] as HTMLElement);
  await screen.findByText("Plus tard");
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(screen.queryByText("Aujourd'hui")).toBeNull();

  cleanup();
  answer = () => 403;
  render(<ReservationsPage />);
  await screen.findByRole("button", { name: "Reessayer" });
  answer = () => undefined;
  fireEvent.click(await screen.findByRole("button", { name: "Reessayer" }));
  await screen.findByText("Aujourd'hui");
});

it("takes a reservation for the day that is shown, shows it where it was put, and takes none for a day that is past", async () => {
  render(<ReservationsPage />);

  const choose = async (day: number) => {
    const [button] = await screen.findAllByRole("button", { name: new RegExp(`\\b${day}\\b`) });
    fireEvent.click(button as HTMLElement);
  };

  fireEvent.click(screen.getByRole("button", { name: "Date" }));
  fireEvent.click(await screen.findByRole("button", { name: "Mois suivant" }));
  await choose(15);

  const add = (name: string) => {
    fireEvent.click(screen.getByRole("button", { name: "Nouvelle reservation" }));
    const dialog = within(screen.getByRole("dialog"));
    fireEvent.change(dialog.getByLabelText("Nom du client *"), { target: { value: name } });
    return dialog;
  };

  fireEvent.click(add("Martin").getByRole("button", { name: "Creer" }));
  await screen.findByText("Martin");
  const [, month = ""] = /(.*)-/.exec(String(stored()[0]?.date)) ?? [];
  expect([month > todayKey().slice(0, 7), await namesOn(`${month}-15`)]).toEqual([true, ["Martin 19:00"]]);

  fireEvent.click(screen.getByRole("button", { name: "Annule" }));
  const dialog = add("Petit");
  fireEvent.click(dialog.getByRole("button", { name: "Date" }));
  await choose(16);
  fireEvent.click(dialog.getByRole("button", { name: "Creer" }));
  await screen.findByText("Petit");
  expect(screen.queryByText("Martin")).toBeNull();

  expect(reservationFormDefaults("2020-01-02").date).toBe(todayKey());
  fireEvent.click(add("Noé").getByRole("button", { name: "Date" }));
  for (const _month of [1, 2]) fireEvent.click(screen.getByRole("button", { name: "Mois précédent" }));
  const [former] = await screen.findAllByRole("button", { name: /\b15\b/ });
  expect(former).toHaveProperty("disabled", true);
});

it("follows what colleagues take on other tills, and keeps the list when it cannot be read again", async () => {
  await createReservation(guests("Petit"));
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });

  try {
    render(<ReservationsPage />);
    await vi.waitFor(() => screen.getByText("Petit"));
    await createReservation(guests("Martin"));
    await act(() => vi.advanceTimersByTime(60_000));
    await vi.waitFor(() => screen.getByText("Martin"));
    let asked = 0;

    answer = () => {
      asked += 1;
      return 400;
    };

    await act(() => vi.advanceTimersByTime(60_000));
    await vi.waitFor(() => expect(asked).toBe(1));
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
    screen.getByText("Martin");
  } finally {
    vi.useRealTimers();
  }
});

it("shows the guests of today on a page that was left open overnight, and a day to come until it is over", async () => {
  for (const date of ["2026-12-16", "2026-12-17", "2026-12-19", "2026-12-20"])
    await createReservation(guests(`Guests of ${date}`, { date }));
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });

  const shownAt = async (time: string) => {
    vi.setSystemTime(new Date(time));
    await act(() => vi.advanceTimersByTime(60_000));
    // The list of another day takes a moment to come.
    await act(() => new Promise((resolve) => setTimeout(resolve, 200)));
    return (await screen.findByText(/^Guests of/)).textContent;
  };

  try {
    vi.setSystemTime(new Date("2026-12-16T19:00+01:00"));
    businessStore.getState().applyConfig({ dayStartMinutes: 300 });
    render(<ReservationsPage />);
    expect(await shownAt("2026-12-16T23:00+01:00")).toBe("Guests of 2026-12-16");
    // The last of them are still there.
    expect(await shownAt("2026-12-17T00:30+01:00")).toBe("Guests of 2026-12-16");
    expect(await shownAt("2026-12-17T10:00+01:00")).toBe("Guests of 2026-12-17");
    fireEvent.click(screen.getByRole("button", { name: /^Date/ }));
    fireEvent.click(await screen.findByRole("button", { name: /19 décembre/ }));
    expect(await shownAt("2026-12-18T10:00+01:00")).toBe("Guests of 2026-12-19");
    expect(await shownAt("2026-12-20T10:00+01:00")).toBe("Guests of 2026-12-20");
    fireEvent.click(screen.getByRole("button", { name: /^Date/ }));
    fireEvent.click(await screen.findByRole("button", { name: /16 décembre/ }));
    expect(await shownAt("2026-12-21T10:00+01:00")).toBe("Guests of 2026-12-16");
  } finally {
    businessStore.getState().applyConfig({ dayStartMinutes: 0 });
    vi.useRealTimers();
  }
});

it("does not call an evening free that it cannot ask the server about", async () => {
  answer = () => 503;
  render(<ReservationsPage />);
  await screen.findByText("Aucune parmi celles que cette caisse connaît");
  answer = () => undefined;
  fireEvent.click(screen.getByRole("button", { name: "Reessayer" }));
  await screen.findByText("Aucune reservation pour cette date");
});

it("asks before Escape or a touch beside it throws away what was filled in", async () => {
  render(
    <>
      <ReservationsPage />
      <UnsavedChangesDialog />
    </>,
  );
  const dialog = () => screen.queryByRole("dialog", { name: "Nouvelle reservation" });
  const open = () => fireEvent.click(screen.getByRole("button", { name: "Nouvelle reservation" }));
  const escape = () => fireEvent.keyDown(dialog() ?? document.body, { key: "Escape" });
  open();
  escape();
  await waitFor(() => expect(dialog()).toBeNull());

  open();
  fireEvent.change(screen.getByLabelText("Notes"), { target: { value: "Fenêtre" } });
  fireEvent.click(dialog()?.parentElement as HTMLElement);
  fireEvent.click(within(await screen.findByRole("alertdialog")).getByRole("button", { name: "Annuler" }));
  await waitFor(() => expect(screen.queryByRole("alertdialog")).toBeNull());
  escape();
  // It cannot be saved without a name: the dialog stays.
  fireEvent.click(await screen.findByRole("button", { name: "Enregistrer et continuer" }));
  await waitFor(() => expect(screen.queryByRole("alertdialog")).toBeNull());
  expect((screen.getByLabelText("Notes") as HTMLTextAreaElement).value).toBe("Fenêtre");
  fireEvent.change(screen.getByLabelText("Nom du client *"), { target: { value: "Martin" } });
  escape();
  fireEvent.click(await screen.findByRole("button", { name: "Enregistrer et continuer" }));
  await waitFor(() => expect([dialog(), stored().map(({ customerName }) => customerName)]).toEqual([null, ["Martin"]]));
});
