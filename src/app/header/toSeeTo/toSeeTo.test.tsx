import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { askToCheckTicket, dropTicketToCheck } from "@/kitchen/queue/ticketsToCheck";
import type { KitchenTicketJob } from "@/kitchen/tickets/kitchenPlanner";
import { ToSeeTo } from "./ToSeeTo";

afterEach(cleanup);

const papers = [{ routeName: "Bar" } as KitchenTicketJob];

it("closes with the last ticket that is noted, and leaves the next one to whoever presses the sign", async () => {
  render(<ToSeeTo />);
  act(() => askToCheckTicket("41", "order-41", papers));
  await userEvent.click(screen.getByRole("button", { name: /à voir/ }));
  await userEvent.click(screen.getByRole("button", { name: /^C'est noté/ }));
  act(() => askToCheckTicket("42", "order-42", papers));
  expect(screen.getByRole("button", { name: /à voir/ })).toBeTruthy();
  expect(screen.queryByRole("dialog")).toBeNull();
});

it("keeps what must not be forgotten until somebody has noted it, whatever they touch before", async () => {
  const onClosed = vi.fn();
  notifStore.setState({ notifs: [] });
  render(<ToSeeTo />);
  const { addNotif, leaveNotif, settleNotif } = notifStore.getState();
  const say = (about: string, more = {}) =>
    act(() => {
      addNotif(`${about} : rends 12 €`, "error", { about, ...more });
      for (const { id } of notifStore.getState().notifs) leaveNotif(id);
    });
  const count = () => screen.queryByRole("button", { name: /à voir/ })?.title;

  say("Table 3", { link: "/history?order=3", onClosed });
  say("Table 4");
  act(() => settleNotif("Table 4"));
  act(() => dropTicketToCheck("order-42|Bar"));
  expect(count()).toBe("1 à voir");
  await userEvent.click(screen.getByRole("button", { name: /à voir/ }));
  fireEvent.click(screen.getByTitle("Ouvrir"));
  expect([window.location.hash, screen.queryByRole("dialog"), count()]).toEqual([
    "#/history?order=3",
    null,
    "1 à voir",
  ]);
  await userEvent.click(screen.getByRole("button", { name: /à voir/ }));
  await userEvent.keyboard("{Escape}");
  expect([screen.queryByRole("dialog"), count()]).toEqual([null, "1 à voir"]);
  await userEvent.click(screen.getByRole("button", { name: /à voir/ }));
  expect(onClosed).not.toHaveBeenCalled();
  await userEvent.click(screen.getByRole("button", { name: "C'est noté" }));
  expect([onClosed.mock.calls.length, count()]).toEqual([1, undefined]);
});

it("asks in the list what an answer there leads to", async () => {
  notifStore.setState({ notifs: [] });
  render(<ToSeeTo />);
  const { addNotif, leaveNotif } = notifStore.getState();
  const answer = vi.fn();
  const ask = () => addNotif("Vraiment ?", "warning", { about: "kitchen", action: { label: "Vraiment", run: answer } });

  act(() => {
    addNotif("Plus prévenir ?", "warning", { about: "kitchen", action: { label: "Oui", run: ask } });
    for (const { id } of notifStore.getState().notifs) leaveNotif(id);
  });

  await userEvent.click(screen.getByRole("button", { name: /à voir/ }));
  await userEvent.click(screen.getByRole("button", { name: "Oui" }));
  await userEvent.click(screen.getByRole("button", { name: "Vraiment" }));
  expect([answer.mock.calls.length, notifStore.getState().notifs]).toEqual([1, []]);
});
