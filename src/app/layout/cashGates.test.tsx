import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { openDrawerFirst } from "@/payments/session/openDrawerFirst";
import { CheckoutDialogs } from "@/register/checkout/CheckoutDialogs";
import { checkoutStore, closeCheckoutDialogs } from "@/register/checkout/checkoutStore";
import { openRealtimeChannel } from "../realtime/channel";
import { CashOpeningGate } from "./CashGates";

let backEnd: BackEnd;
const question = () => screen.queryByRole("dialog", { name: "Ouverture de caisse" });

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

it("asks for the float once the server is there, and not between a customer and their payment", async () => {
  render(
    <MemoryRouter initialEntries={["/manual"]}>
      <CashOpeningGate />
      <CheckoutDialogs />
    </MemoryRouter>,
  );
  await waitFor(() => expect(question()).not.toBeNull());

  // Nobody could answer it now, and the till sells without the server.
  act(() => ConnectionStore.getState().markServerUnreachable());
  expect(question()).toBeNull();

  act(() => checkoutStore.setState({ dialog: "cash-calculator" }));
  act(() => ConnectionStore.getState().markServerReachable());
  expect(question()).toBeNull();
  act(closeCheckoutDialogs);
  expect(question()).not.toBeNull();

  const open = screen.getByRole("button", { name: /^Ouvrir la caisse/ });

  // What is typed after a usual float stands alone, but for a zero or a point.
  for (const [float, keys, counted] of [
    ["100 €", "0", "1 000,00"],
    ["150 €", ".4", "150,40"],
    ["150 €", "210.4", "210,40"],
  ] as const) {
    for (const name of [float, ...keys]) fireEvent.click(screen.getByRole("button", { name }));
    expect(open.textContent?.replace(/\s/g, " ")).toContain(` ${counted}`);
  }

  fireEvent.click(open);
  await waitFor(() => expect(cashSessionStore.getState().session?.isOpen).toBe(true));
  expect(question()).toBeNull();
});

it("keeps what was counted when the server fails while it opens the drawer", async () => {
  cashSessionStore.getState().clearSession();
  render(<CashOpeningGate />, {
    wrapper: ({ children }) => <MemoryRouter initialEntries={["/manual"]}>{children}</MemoryRouter>,
  });
  const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
  for (const key of ["1", "3", "7"]) press(key);
  backEnd.faults.dropAnswer = ({ url }) => ["/api/admin/cash/open", "/health"].includes(url);
  press(/^Ouvrir la caisse/);
  await waitFor(() => expect(question()).toBeNull());
  backEnd.faults.dropAnswer = () => false;
  act(() => ConnectionStore.getState().markServerReachable());
  expect(screen.getByRole("alert").textContent).toMatch(/^Serveur inaccessible/);
  const amount = () => screen.getByRole("button", { name: /^Ouvrir la caisse/ }).textContent;
  expect(amount()).toMatch(/ 137,00/);

  // Whoever types it again by heart does not add to it.
  const awayAndBack = () => {
    act(() => ConnectionStore.getState().markServerUnreachable());
    act(() => ConnectionStore.getState().markServerReachable());
  };

  awayAndBack();
  for (const key of ["1", "4", "2"]) press(key);
  expect(amount()).toMatch(/ 142,00/);
  awayAndBack();
  for (const key of ["Effacer", "1"]) press(key);
  expect(amount()).toMatch(/ 141,00/);
  awayAndBack();
  for (const key of "137") fireEvent.keyDown(screen.getByRole("dialog"), { key });
  await waitFor(() => expect(amount()).toMatch(/ 137,00/));
  awayAndBack();
  press(/^Ouvrir la caisse/);
  await waitFor(() => expect(cashSessionStore.getState().session?.isOpen).toBe(true));

  // The next drawer is counted anew.
  act(() => cashSessionStore.getState().clearSession());
  expect(screen.getByRole("button", { name: /^Ouvrir la caisse/ }).textContent).toMatch(/ 0,00/);
});

it("has all the money of the drawer counted where the till has sold before it could be opened", async () => {
  const isWholeDrawer = () => screen.queryByText("Tout l'argent du tiroir, fond compris") !== null;
  const usualFloat = () => screen.queryByRole("button", { name: "100 €" });
  const { addToOfflineQueue, markServerReachable, markServerUnreachable } = ConnectionStore.getState();
  cashSessionStore.getState().clearSession();
  render(<CashOpeningGate />, {
    wrapper: ({ children }) => <MemoryRouter initialEntries={["/manual"]}>{children}</MemoryRouter>,
  });
  expect([usualFloat() !== null, isWholeDrawer()]).toEqual([true, false]);
  act(markServerUnreachable);
  const coffee = { menuItemId: "custom-1", name: "Café", price: 2, quantity: 1 };
  addToOfflineQueue({ restaurantId: "bistro", items: [coffee] }, "CASH");
  const posts: string[] = [];
  let isLosing = true;

  backEnd.faults.dropAnswer = ({ method, url }) => {
    if (method === "POST") posts.push(url);
    return isLosing && url === "/api/orders";
  };

  act(markServerReachable);
  expect([usualFloat(), isWholeDrawer()]).toEqual([null, true]);

  // The network has just come back, and the sale takes several tries. The question stays under the fingers.
  for (const [key, isTrying] of [
    ["2", false],
    ["7", true],
  ] as const) {
    fireEvent.click(screen.getByRole("button", { name: key }));
    await waitFor(() => expect(ConnectionStore.getState().isProcessingQueue).toBe(isTrying));
  }

  fireEvent.click(screen.getByRole("button", { name: "5" }));
  const open = screen.getByRole("button", { name: /^Ouvrir la caisse/ });
  expect(open.textContent).toMatch(/ 275,00/);
  isLosing = false;
  fireEvent.click(open);
  await waitFor(() => expect(question()).toBeNull());
  // Its cash is in the count: a server that heard of it after the opening might add it once more.
  const booked = ["/api/payments/counter/confirm", "/api/admin/cash/open"];
  expect(posts.filter((url) => booked.includes(url))).toEqual(booked);
  backEnd.faults.dropAnswer = () => false;
  act(() => cashSessionStore.getState().clearSession());
  expect([usualFloat() !== null, isWholeDrawer()]).toEqual([true, false]);
});

it("asks for the float where an order of the past is paid, and not where it is looked at", async () => {
  cashSessionStore.getState().clearSession();
  const take = vi.fn<() => void>();
  const pay = () => act(() => openDrawerFirst(take));
  render(<CashOpeningGate />, {
    wrapper: ({ children }) => <MemoryRouter initialEntries={["/history"]}>{children}</MemoryRouter>,
  });
  expect(question()).toBeNull();

  pay();
  fireEvent.click(screen.getByRole("button", { name: "Annuler" }));
  pay();
  act(() => ConnectionStore.getState().markServerUnreachable());
  act(() => ConnectionStore.getState().markServerReachable());
  expect(question()).toBeNull();
  expect(take).not.toHaveBeenCalled();

  pay();
  fireEvent.click(screen.getByRole("button", { name: /^Ouvrir la caisse/ }));
  await waitFor(() => expect(take).toHaveBeenCalledTimes(1));
  expect([question(), cashSessionStore.getState().session?.isOpen]).toEqual([null, true]);
  pay();
  expect(take).toHaveBeenCalledTimes(2);
});

it("asks nobody for the float who may not open the drawer", async () => {
  const { user } = authStore.getState();
  cashSessionStore.getState().clearSession();
  act(() => authStore.setState({ user: user && { ...user, role: "CASHIER" } }));
  render(<CashOpeningGate />, {
    wrapper: ({ children }) => <MemoryRouter initialEntries={["/tables"]}>{children}</MemoryRouter>,
  });

  const isAskedWith = (...mine: PermissionKey[]) => {
    act(() => permissionsStore.getState().setMine(mine));
    return question() !== null;
  };

  await waitFor(() => expect(isAskedWith("manage_tables", "process_payment")).toBe(true));
  expect([isAskedWith("manage_tables"), isAskedWith("close_cash_session")]).toEqual([false, true]);
  act(() => authStore.setState({ user }));
  permissionsStore.getState().setMine(null);
});

it("tells a till whose drawer was counted from another one, at once and when it comes back", async () => {
  backEnd.knowAdditions();
  const { sessions, store } = backEnd.context;
  const [ana] = sessions.accounts.list("bistro");
  const otherTill = sessions.open("bistro", ana as NonNullable<typeof ana>, "bar");
  store
    .kind<{ id: string; identifier: string; name: string }>("device", { ref: ({ identifier }) => identifier })
    .put("bistro", { id: "bar", identifier: "bar", name: "Comptoir" });

  const closeFromElsewhere = async () => {
    const { openedAt, serverSessionId: sessionId } = cashSessionStore.getState().session ?? {};
    const body = JSON.stringify({ closingFloat: 0, openedAt, sessionId });
    const answer = await fetch(`${backEnd.url}/api/admin/cash/close`, {
      method: "POST",
      headers: { authorization: `Bearer ${otherTill}`, "content-type": "application/json" },
      body,
    });

    expect(answer.status).toBe(200);
  };

  cashSessionStore.getState().clearSession();
  await cashSessionStore.getState().openSession(0);
  const channel = openRealtimeChannel(authStore.getState().token ?? "", "");
  await waitFor(() => expect(channel.socket.connected).toBe(true));
  render(<CashOpeningGate />, {
    wrapper: ({ children }) => <MemoryRouter initialEntries={["/manual"]}>{children}</MemoryRouter>,
  });
  expect(question()).toBeNull();
  await closeFromElsewhere();
  await screen.findByText(/^Cette caisse a été clôturée le .+ par ana, depuis « Comptoir »/);

  fireEvent.click(screen.getByRole("button", { name: /^Ouvrir la caisse/ }));
  await waitFor(() => expect(question()).toBeNull());
  channel.socket.disconnect();
  await closeFromElsewhere();
  expect(question()).toBeNull();
  channel.socket.connect();
  await screen.findByText(/depuis « Comptoir »/);
  channel.close();
});
