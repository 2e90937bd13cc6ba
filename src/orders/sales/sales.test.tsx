import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { addCashMovement } from "@/core/cash/cashService";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { createCreditNote, type CreditNote } from "@/payments/credits/creditNotes";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { creditNoteFigures, isExpired, matchesNote } from "./creditNoteFigures";
import { SalesPage } from "./SalesPage";
import { formatSignedAmount } from "./signedAmount";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
  backEnd.faults.dropAnswer = () => false;
});
afterAll(() => backEnd.dispose());

const open = (address: string) => render(<MemoryRouter initialEntries={[address]}>{<SalesPage />}</MemoryRouter>);
const card = async (label: string) => (await screen.findByText(label)).parentElement?.textContent;

it("says that a code is copied only when it is", async () => {
  const { order } = await createOrder(saleOf("bistro", "Soupe"));
  await startCounterPayment(order.id);
  await confirmCounterPayment(order.id, "CARD");
  const { code } = await createCreditNote({ orderId: order.id, amount: 2, reason: "Froide" });
  open("/sales?tab=nonsense");
  await screen.findByText("Froide");

  const copy = async () => {
    fireEvent.click(screen.getByRole("button", { name: "Copier le code" }));
    await vi.waitFor(() => expect(notifStore.getState().notifs).not.toEqual([]));
    const [toast] = notifStore.getState().notifs;
    notifStore.setState({ notifs: [] });
    return toast?.message;
  };

  notifStore.setState({ notifs: [] });
  const clipboard = vi.spyOn(navigator.clipboard, "writeText").mockRejectedValue(new Error("refused"));
  document.execCommand = () => false;
  expect(await copy()).toBe(`Copie impossible : notez le code ${code}`);
  clipboard.mockResolvedValue();
  expect(await copy()).toBe(`Code ${code} copié`);
});

it("shows what the drawer should hold, or that it does not know", async () => {
  await cashSessionStore.getState().openSession(150);
  open("/sales?tab=movements");
  await vi.waitFor(async () => expect(await card("Espèces attendues")).toContain("150,00"));
  cleanup();
  localStorage.removeItem("caisse_x_report_cache");
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/x-report");
  open("/sales?tab=movements");
  await vi.waitFor(async () => expect(await card("Espèces attendues")).toBe("Espèces attendues—indisponible"));
});

it("lists a movement as soon as it is recorded over it: who misses it enters it again", async () => {
  cashSessionStore.getState().clearSession();
  await cashSessionStore.getState().openSession(150);
  open("/sales?tab=movements");
  await screen.findByText("Aucun mouvement sur cette session.");
  await act(() => addCashMovement({ type: "OUT", amount: 12, reason: "Halles" }));
  await screen.findByText("Halles");
  await vi.waitFor(async () => expect(await card("Espèces attendues")).toContain("138,00"));
});

it("offers each person only what they may open", async () => {
  await cashSessionStore.getState().openSession(150);
  const { user } = authStore.getState();
  authStore.setState({ user: user && { ...user, role: "CASHIER" } });

  const offered = (...mine: PermissionKey[]) => {
    permissionsStore.setState({ mine });
    open("/sales?tab=movements");
    const tabs = screen.queryAllByRole("tab").map(({ textContent }) => textContent);
    const parts = [screen.queryByText("Compter la caisse"), screen.queryByText("Sessions précédentes")].map(Boolean);
    cleanup();
    return [tabs.length, ...parts];
  };

  expect([offered("process_payment"), offered("process_payment", "view_history"), offered("view_reports")]).toEqual([
    [1, false, false],
    [4, false, false],
    [3, true, true],
  ]);
  authStore.setState({ user });
  permissionsStore.setState({ mine: null });
});

it("counts the notes that customers can still spend", () => {
  const now = new Date(2026, 2, 31, 12);
  const days = (count: number, ms = 0) => new Date(now.getTime() + count * 86_400_000 + ms).toISOString();
  const note = (fields: Partial<CreditNote>) =>
    ({
      code: "AV-1",
      amount: 10,
      remainingAmount: 10,
      status: "ACTIVE",
      orderNumber: "12",
      reason: "Froid",
      createdAt: days(-9),
      ...fields,
    }) as CreditNote;
  const active = [
    note({}),
    note({ expiresAt: days(0) }),
    note({ expiresAt: days(30), remainingAmount: 4 }),
    note({ expiresAt: days(30, 1) }),
  ];
  const used = [
    note({ status: "USED", remainingAmount: 0, usedAt: days(-30) }),
    note({ status: "USED", remainingAmount: 0, usedAt: new Date(2026, 1, 28, 23).toISOString() }),
  ];

  expect(creditNoteFigures(active, used, now)).toEqual({
    balance: 24,
    expiringSoon: 1,
    usedThisMonth: 1,
    consumedThisMonth: 10,
  });
  expect([
    isExpired(note({ status: "EXPIRED" })),
    isExpired(note({ status: "USED", expiresAt: days(-1) }), now),
  ]).toEqual([true, false]);
  expect(
    ["  ", "av-1", "froid", "Zoé"].map((search) => matchesNote(note({ customer: { name: "Ana" } }), search)),
  ).toEqual([true, true, true, false]);
  expect([12.5, -3, 0].map(formatSignedAmount)).toEqual(["+12,50 €", "−3,00 €", "0,00 €"]);
});
