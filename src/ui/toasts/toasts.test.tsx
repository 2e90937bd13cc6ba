import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { MessagesAbout, ToastContainer } from ".";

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
  // What waits anyway does not take its place.
  act(() => addNotif("Rends 5 €", "warning", { about: "order-1", untilPressed: true }));
  act(() => addNotif("La cuisine n'a rien reçu", "warning", { about: "order-2" }));
  expect(waiting()).toEqual([]);
  pass(20_000);
  expect([shown(), waiting()]).toEqual([waiting(), ["Rends 5 €", "La cuisine n'a rien reçu"]]);
  notifStore.setState({ notifs: [] });
  tell();
  act(() => addNotif("Exact", "success", { topic: "paid" }));
  expect(shown()).toEqual(["Exact"]);
  tell();
  pass(20_000);
  expect(shown()).toEqual([]);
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

it("says nothing of what the page on the screen shows: it would lie over the table's lines", () => {
  const options = { link: "/tables/7" };
  window.location.hash = "#/tables/7";
  act(() => addNotif("Table 7 : envoyé en cuisine", "success", options));
  act(() => addNotif("Table 7 : changée ailleurs", "info", options));
  act(() => addNotif("Table 8 : envoyé en cuisine", "success", { link: "/tables/8" }));
  act(() => addNotif("À rendre : 12 €", "success", { ...options, about: "table-7" }));
  window.location.hash = "";
  expect(shown()).toEqual(["Table 7 : changée ailleurs", "Table 8 : envoyé en cuisine", "À rendre : 12 €"]);
  notifStore.setState({ notifs: [] });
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
