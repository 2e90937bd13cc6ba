import { act, renderHook } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { computeSessionTotals } from "@/tables/rules/totals";
import type { TableSession } from "@/tables/store/tableData";
import { useGuestPart } from "./useGuestPart";

it("has one person pay all that is left where bills are not shared", () => {
  const line = { menuItemId: "a", name: "Soupe", price: 8, quantity: 2, paidQuantity: 0, sent: true };
  const session = {
    tableId: "t",
    orders: [],
    payments: [],
    items: [
      { ...line, id: "1" },
      { ...line, id: "2", price: 5, quantity: 3, paidQuantity: 1 },
    ],
  } as unknown as TableSession;
  const guest = (paysAll: boolean) =>
    renderHook(() =>
      useGuestPart({ session, totals: computeSessionTotals(session), payerLoyalty: null, paysAll, onPay: vi.fn() }),
    ).result.current;

  expect([guest(true).personPays, guest(true).selection, guest(true).canPay]).toEqual([
    26,
    [
      { itemId: "1", quantity: 2 },
      { itemId: "2", quantity: 2 },
    ],
    true,
  ]);
  expect([guest(false).personPays, guest(false).selection]).toEqual([0, []]);
});

it("still says what a guest gets back once the pad that showed it has gone", () => {
  const session = {
    tableId: "t",
    orders: [],
    payments: [],
    items: [{ id: "1", menuItemId: "a", name: "Soupe", price: 8, quantity: 1, paidQuantity: 0, sent: true }],
  } as unknown as TableSession;
  const { result } = renderHook(() =>
    useGuestPart({ session, totals: computeSessionTotals(session), payerLoyalty: null, paysAll: true, onPay: vi.fn() }),
  );

  const said = () => notifStore.getState().notifs.map(({ message }) => message);
  act(() => result.current.takeFirstOfMixed("CASH", 5));
  act(() => result.current.confirmCash(20));
  // The drawer opens once the guest has given all.
  expect(said()).toEqual([]);
  act(() => result.current.take("CASH"));
  act(() => result.current.confirmCash(8));
  expect(said()).toEqual([expect.stringMatching(/^15,00.€ à rendre en espèces$/)]);
});

it("asks a guest for the same while their payment is on its way, and what they use is off the bill already", () => {
  const payer = { phone: "06 11 11 11 11" };
  const redeem = { points: 10, value: 2.2, productId: "cafe", rewardName: "Café" };
  const dish = { quantity: 1, paidQuantity: 0, sent: true };
  const items = [
    { ...dish, id: "1", menuItemId: "a", name: "Risotto", price: 17.5 },
    { ...dish, id: "2", menuItemId: "cafe", name: "Café", price: 2.2 },
  ];
  const guestPart = { units: { 1: 1, 2: 1 }, legs: [{ method: "CASH", amount: 17.5 }], payer, redeem };
  const share = { id: "s", shareKey: "k", phone: "0611111111", pointsRedeemed: 10, redeemValue: 2.2 };
  const session = { tableId: "t", orders: [], payments: [], items, guestPart } as unknown as TableSession;

  const asked = (shown: TableSession, left: number) => {
    const totals = { ...computeSessionTotals(shown), remainingToPay: left };
    const input = { session: shown, totals, payerLoyalty: null, paysAll: false, onPay: vi.fn() };
    const { personPays, personLeft, pointsAmount } = renderHook(() => useGuestPart(input)).result.current;
    return [personPays, personLeft, pointsAmount];
  };

  expect(asked(session, 19.7)).toEqual([17.5, 0, 19.7]);
  expect(asked({ ...session, loyaltyShares: [share] }, 17.5)).toEqual([17.5, 0, 19.7]);
});

it("offers the last guest points for their dishes, not for the tip", () => {
  const session = {
    tableId: "t",
    tip: 3,
    orders: [],
    payments: [],
    items: [{ id: "1", menuItemId: "a", name: "Soupe", price: 8, quantity: 1, paidQuantity: 0, sent: true }],
  } as unknown as TableSession;
  const { result } = renderHook(() =>
    useGuestPart({ session, totals: computeSessionTotals(session), payerLoyalty: null, paysAll: true, onPay: vi.fn() }),
  );

  const using = (value: number) => {
    act(() => result.current.setRedeem({ points: 100, value }));
    return [result.current.redeem?.value, result.current.personPays];
  };

  expect([result.current.personPays, result.current.pointsAmount]).toEqual([11, 8]);
  expect([using(8), using(11)]).toEqual([
    [8, 3],
    [undefined, 11],
  ]);
});
