import { act, cleanup, fireEvent, render, screen, within } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { MessagesAbout, ToastContainer } from ".";
import { freeRoom } from "./useColumnPlace";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const { addNotif } = notifStore.getState();
const shown = () => notifStore.getState().notifs.map((notif) => notif.message);
const waiting = () => notifStore.getState().notifs.flatMap(({ message, isWaiting }) => (isWaiting ? [message] : []));

it("shows each message for its time, and opens the screen it speaks of", () => {
  render(<ToastContainer />);
  act(() => {
    addNotif("Enregistré", "success");
    addNotif("Table 12 a payé", "info", { link: "/tables/12" });
    addNotif("Stock bas", "warning");
  });
  expect(screen.getAllByRole("status").map((toast) => toast.textContent)).toEqual([
    "Enregistré",
    "Table 12 a payé",
    "Stock bas",
  ]);
  expect(screen.getByText("Stock bas").closest(".border-s-warning-solid")).toBeTruthy();
  act(() => void vi.advanceTimersByTime(3499));
  expect(shown()).toHaveLength(3);
  act(() => void vi.advanceTimersByTime(1));
  expect(shown()).toEqual(["Table 12 a payé"]);
  fireEvent.click(screen.getByTitle("Ouvrir"));
  expect([window.location.hash, shown()]).toEqual(["#/tables/12", []]);
  act(() => addNotif("Carte débitée", "error", { about: "order-1" }));
  // A newer word on the same order takes its place.
  act(() => addNotif("Encore débitée", "error", { about: "order-1" }));
  expect([shown(), waiting()]).toEqual([["Encore débitée"], []]);
  // Of what must not be forgotten, only the latest lies over the page.
  act(() => addNotif("À rendre", "error", { about: "order-2" }));
  expect([waiting(), screen.queryByText("Encore débitée")]).toEqual([["Encore débitée"], null]);
  fireEvent.click(screen.getByRole("button", { name: "Fermer" }));
  expect([waiting(), screen.queryByRole("alert")]).toEqual([["Encore débitée", "À rendre"], null]);
  notifStore.setState({ notifs: [] });
  act(() => addNotif("Carte débitée", "error", { about: "order-1" }));
  act(() => void vi.advanceTimersByTime(60_000));
  expect([waiting(), screen.queryByRole("alert")]).toEqual([["Carte débitée"], null]);
  notifStore.setState({ notifs: [] });
  cleanup();
  render(<ToastContainer canOpen={(link) => link !== "/tables/3"} />);
  act(() => ["/tables/3", "/history"].forEach((link) => addNotif(link, "info", { link })));
  expect(screen.getByTitle("Ouvrir").textContent).toBe("/history");
  notifStore.setState({ notifs: [] });
});

it("leaves what a hand counts by on the page until the next press, and not for ever", () => {
  const tell = () => act(() => addNotif("À rendre : 12 €", "success", { topic: "paid", untilPressed: true }));
  const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
  const press = () => fireEvent.click(document.body);
  tell();
  // Whoever goes on at once has the time that any message gives.
  press();
  pass(10_000);
  expect(shown()).toEqual(["À rendre : 12 €"]);
  press();
  pass(0);
  expect(shown()).toEqual([]);
  tell();
  act(() => addNotif("Exact", "success", { topic: "paid" }));
  expect(shown()).toEqual(["Exact"]);
  tell();
  pass(20_000);
  expect(shown()).toEqual([]);
});

it("makes way for a finger that meant the categories under it, and opens by its arrow, a key, and elsewhere", () => {
  render(
    <>
      <div data-taps="choose">
        <button>Plats</button>
      </div>
      <p>Panier</p>
      <ToastContainer />
    </>,
  );
  const under = { categories: screen.getByText("Plats"), cart: screen.getByText("Panier") };

  /** The browser counts the presses of a finger, and none of a key. */
  const press = (
    place: keyof typeof under,
    what: (message: HTMLElement) => Element | null,
    { detail = 1, about = "" } = {},
  ) => {
    window.location.hash = "#/tables/4";
    act(() => addNotif("3 : envoyé en cuisine", "success", { link: "/tables/3", ...(about ? { about } : {}) }));
    const message = screen.getByTitle("Ouvrir");
    const pressed = what(message) ?? message;
    const [toast] = screen.getAllByRole("status");
    document.elementsFromPoint = () => [pressed, message, ...(toast ? [toast] : []), under[place], document.body];
    fireEvent.click(pressed, { detail });
    const left = shown().length;
    act(() => notifStore.setState({ notifs: [] }));
    return { opens: window.location.hash === "#/tables/3", left };
  };

  const text = (message: HTMLElement) => message.firstElementChild;
  expect(press("categories", text)).toEqual({ opens: false, left: 0 });
  expect(press("cart", text)).toEqual({ opens: true, left: 0 });
  // What must not be forgotten is not lost by a touch.
  expect(press("categories", text, { about: "order-1" })).toEqual({ opens: false, left: 1 });
  expect(press("cart", text, { about: "order-1" })).toEqual({ opens: true, left: 1 });
  expect(press("categories", (message) => message.querySelector("svg"))).toEqual({ opens: true, left: 0 });
  expect(press("categories", text, { detail: 0 })).toEqual({ opens: true, left: 0 });

  // By then it has been read, and a category is touched by heart all the same.
  const note = (message: HTMLElement) => {
    act(() => void vi.advanceTimersByTime(3000));
    return within(message.parentElement ?? message).getByRole("button", { name: "C'est noté" });
  };

  expect(press("categories", note, { about: "order-1" })).toEqual({ opens: false, left: 1 });
  expect(press("cart", note, { about: "order-1" })).toEqual({ opens: false, left: 0 });
});

it("gives the category under it to the finger that meant it, and presses nothing else through a message", () => {
  const pressed: string[] = [];
  const press = ({ currentTarget }: { currentTarget: Element }) => void pressed.push(currentTarget.textContent ?? "");
  render(
    <>
      <div data-taps="look">
        <button onClick={press}>Plats</button>
      </div>
      <div data-taps="choose">
        <button onClick={press}>Fondant</button>
      </div>
      <button onClick={press}>Vider</button>
      <ToastContainer />
    </>,
  );
  act(() => addNotif("Commande encaissee", "success"));
  const message = screen.getByText("Commande encaissee");
  const sign = screen.getByRole("status").querySelector("svg") ?? expect.fail();

  for (const name of ["Plats", "Fondant", "Vider"])
    for (const touched of [message, sign]) {
      document.elementsFromPoint = () => [touched, screen.getByText(name), document.body];
      fireEvent.click(touched, { detail: 1 });
    }

  expect(pressed).toEqual(["Plats", "Plats"]);
  // On a phone the cross lies over a category too.
  const cross = screen.getByRole("button", { name: "Fermer" });
  document.elementsFromPoint = () => [cross, screen.getByText("Plats"), document.body];
  fireEvent.click(cross, { detail: 1 });
  expect([pressed, shown()]).toEqual([["Plats", "Plats", "Plats"], []]);
});

it("does not pile up what was done at one table after the other", () => {
  const send = (table: string) =>
    act(() => addNotif(`${table} : envoyé en cuisine`, "success", { link: `/tables/${table}` }));
  const tables = () => shown().map((message) => message.split(" ")[0]);
  const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
  notifStore.setState({ notifs: [] });
  send("1");
  pass(2000);
  // Nobody has read the first one yet.
  send("2");
  expect(tables()).toEqual(["1", "2"]);
  pass(1500);
  expect(tables()).toEqual(["2"]);
  pass(3000);
  send("3");
  expect(tables()).toEqual(["3"]);
  // Its link has all its time when nothing else is said.
  pass(6999);
  expect(tables()).toEqual(["3"]);
  pass(1);
  expect(tables()).toEqual([]);
});

it("leaves a long error up long enough to be read", () => {
  act(() => addNotif("Total recalculé : rien n'a été encaissé. ".repeat(5), "error"));
  act(() => void vi.advanceTimersByTime(8000));
  expect(shown()).toHaveLength(1);
  act(() => void vi.advanceTimersByTime(4000));
  expect(shown()).toEqual([]);
});

it("leaves what must not be forgotten to whoever signs in", () => {
  act(() => staffLockStore.getState().lock());
  render(<ToastContainer />);
  act(() => addNotif("Carte débitée", "error", { about: "order-1" }));
  act(() => addNotif("Plus de citron", "warning"));
  expect([screen.queryByText("Carte débitée"), screen.queryByText("Plus de citron")]).toEqual([
    null,
    expect.anything(),
  ]);
  act(() => staffLockStore.getState().unlock());
  expect(screen.getByText("Carte débitée")).toBeTruthy();
  notifStore.setState({ notifs: [] });
});

it.each([
  ["the first", [], 46, 0, 0],
  ["one beside another", [[0, 46]], 46, 54, 0],
  ["one where the first has left", [[54, 46]], 46, 0, 0],
  ["one that is too high for that", [[54, 46]], 47, 108, 0],
  [
    "one between two",
    [
      [0, 46],
      [108, 46],
    ],
    46,
    54,
    0,
  ],
  ["one over what has come there", [], 46, 52, 52],
  ["one over both that and another", [[0, 66]], 46, 74, 52],
] as const)("moves none for a new message: %s", (_, taken, height, at, covered) => {
  const rooms = taken.map(([from, size]) => ({ at: from, height: size }));
  expect(freeRoom(rooms, height, covered)).toBe(at);
});

it("ends a fresh message for whoever has done what it says, and loses it by no touch that meant something else", () => {
  render(<ToastContainer />);
  const say = () => act(() => addNotif("Rends 12 €", "warning", { about: "refund:1" }));
  const note = () => fireEvent.click(screen.getByRole("button", { name: "C'est noté" }));
  say();
  // A finger was on its way to what the message covers.
  act(() => void vi.advanceTimersByTime(400));
  note();
  expect([waiting(), screen.queryByRole("status")]).toEqual([["Rends 12 €"], null]);
  say();
  act(() => void vi.advanceTimersByTime(2000));
  note();
  expect(shown()).toEqual([]);
});

it("shows where an order or table is paid what waits to be seen to of it, and nothing of others", async () => {
  vi.useRealTimers();
  render(<MessagesAbout ids={["T1", "order-7"]} />);
  act(() => {
    addNotif("Carte débitée", "error", { about: "order-7", concerns: "order-7" });
    addNotif("Prix changés", "warning", { about: "prices:visit", concerns: "T1", link: "/tables/T1" });
    addNotif("Carte débitée ailleurs", "error", { about: "order-77", concerns: "order-77" });
    addNotif("Elle attend son paiement", "error", { about: "order-7 unpaid", link: "/history?order=order-7" });
    addNotif("Rends 5 €", "warning", { about: "to-return:visit", concerns: "order-7" });
  });
  const said = () => screen.getAllByRole("button", { name: "C'est noté" }).length;
  // The latest still lies over the page.
  expect([said(), screen.queryByText(/ailleurs|attend/)]).toEqual([2, null]);
  act(() => notifStore.getState().leaveNotif(notifStore.getState().notifs.at(-1)?.id ?? ""));
  expect(said()).toBe(3);
  fireEvent.click(screen.getAllByRole("button", { name: "C'est noté" })[0] ?? expect.fail());
  expect(shown()).not.toContain("Carte débitée");
  notifStore.setState({ notifs: [] });
});
