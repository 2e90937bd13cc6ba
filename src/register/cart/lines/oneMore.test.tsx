import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { useStore } from "zustand";
import type { OrderItem } from "@/core/orders/order";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import type { DiscountRoles } from "@/pricing/salesRules/salesRules";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../../server/demo/signIn";
import { catalogStore } from "../../catalog/catalogStore";
import { saveEditWithoutPayment } from "../../checkout/edits/saveEdit";
import { loadOrderIntoCart } from "../../page/editedOrder";
import { CartStore, cartTotals } from "../CartStore";
import { CartLines } from "./CartLines";

/** Beers on a tab: 3.00 in happy hour, which is from 17:00 to 19:00, and 4.00 at any other time. */

const HOUR = 3_600_000;
/** A Tuesday, 16:50 in Paris. */
const BEFORE = Date.parse("2026-01-06T15:50:00Z");
let backEnd: BackEnd;
let week = 0;
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: BEFORE });
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
});
beforeEach(() => void (week += 1));
afterEach(() => {
  cleanup();
  CartStore.getState().clear();
});
afterAll(async () => {
  vi.useRealTimers();
  await backEnd.dispose();
});

function Cart() {
  const items = useStore(CartStore, (state) => state.items);
  return <CartLines items={items} applications={[]} editingNoteId={null} setEditingNoteId={() => undefined} />;
}

/** The tab is taken up again an hour after its beers were ordered. */
async function takeUpTab(orderedAt: number, quantity: number, note = "") {
  vi.setSystemTime(orderedAt + week * 7 * 24 * HOUR);
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "blonde", name: "Blonde", price: 4, quantity, note }],
  });

  vi.setSystemTime(Date.now() + HOUR);
  await catalogStore.getState().loadMenu();
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  render(<Cart />);
  return order.id;
}

const press = (name: string) => fireEvent.click(screen.getAllByRole("button", { name })[0] as HTMLElement);

const CASES = [
  { what: "happy hour has ended", orderedAt: BEFORE + 2 * HOUR, lines: ["1 × 3", "2 × 4"], total: 11 },
  { what: "happy hour has begun", orderedAt: BEFORE, lines: ["1 × 4", "2 × 3"], total: 10 },
  { what: "the price is the same", orderedAt: BEFORE + 3 * HOUR, lines: ["3 × 4"], total: 12 },
];

describe.each(["a restaurant's own server", "our back end"])("at %s", (server) => {
  it.each(CASES)(
    "sells two more of an ordered beer at its price of now: $what",
    async ({ orderedAt, lines, total }) => {
      if (server === "our back end") backEnd.knowAdditions();
      const id = await takeUpTab(orderedAt, 1, "sans mousse");
      press("Un de plus");
      press("Un de plus");
      const { items } = CartStore.getState();
      expect(items.map(({ quantity, price }) => `${quantity} × ${price}`)).toEqual(lines);
      expect(items.every(({ note }) => note === "sans mousse")).toBe(true);
      expect(cartTotals().total).toBe(total);
      expect(await saveEditWithoutPayment()).toBe(true);
      expect((await fetchOrder(id)).totalAmount).toBe(total);
    },
  );
});

it.each([
  { ordered: 2, presses: ["Un de plus", "Un de plus", "Un de moins"], lines: ["2 × 3", "1 × 4"] },
  { ordered: 1, presses: ["Un de plus", "Retirer Blonde pression"], lines: ["1 × 3"] },
  { ordered: 2, presses: ["Un de plus", "Un de moins", "Un de moins"], lines: ["1 × 3"] },
  { ordered: 1, offered: 1, presses: ["Un de plus", "Retirer Blonde pression"], lines: ["1 × 3"] },
])(
  "takes back the beers that were added last: $ordered ordered, then $presses",
  async ({ ordered, offered, presses, lines }) => {
    await takeUpTab(BEFORE + 2 * HOUR, ordered);
    const [{ cartId = "" } = {}] = CartStore.getState().items;
    if (offered) act(() => CartStore.getState().setLineDiscount(cartId, { type: "free", value: 0 }));
    presses.forEach(press);
    expect(CartStore.getState().items.map(({ quantity, price }) => `${quantity} × ${price}`)).toEqual(lines);
  },
);

it("gives a beer that was taken off by mistake its price again", async () => {
  await takeUpTab(BEFORE + 2 * HOUR, 2);
  press("Un de moins");
  press("Un de plus");
  expect(cartTotals().total).toBe(6);
});

describe("where a colleague has offered a dish", () => {
  const lines = () => CartStore.getState().items.map((line) => [line.quantity, line.lineDiscount?.type]);
  const offer = (quantity?: number) =>
    CartStore.getState().setLineDiscount(
      CartStore.getState().items[0]?.cartId ?? "",
      { type: "free", value: 0 },
      quantity,
    );
  const ring = () => CartStore.getState().addItem({ menuItemId: "blonde", name: "Blonde pression", price: 4 });

  function asCashier(work: () => void, discountRoles: DiscountRoles = "ALL") {
    const [{ user }, { rules }] = [authStore.getState(), salesRulesStore.getState()];
    act(() => {
      authStore.setState({ user: user && { ...user, id: "lea", role: "CASHIER" } });
      salesRulesStore.setState({ rules: { ...rules, discountRoles } });
    });

    try {
      work();
    } finally {
      act(() => {
        authStore.setState({ user });
        salesRulesStore.setState({ rules });
      });
    }
  }

  it("gives no other beer away, and leaves the guest the offered one", () => {
    ring();
    offer();
    render(<Cart />);
    press("Un de plus");
    expect(lines()).toEqual([[2, "free"]]);

    asCashier(() => {
      press("Un de plus");
      expect([lines(), cartTotals().total]).toEqual([
        [
          [2, "free"],
          [1, undefined],
        ],
        4,
      ]);
      press("Un de moins");
      expect(lines()).toEqual([[2, "free"]]);
    });
  });

  it.each<[DiscountRoles, number]>([
    ["ALL", 0],
    ["OWNER_MANAGER", 4],
  ])("where %s may offer, one more of a beer that was ordered as a gift costs %s", async (roles, total) => {
    const items = [{ menuItemId: "blonde", quantity: 1, lineDiscount: { type: "free" as const, value: 0 } }];
    const { order } = await createOrder({ restaurantId: COMPTOIR.id, items });
    editingOrderStore.getState().enterEditMode(order);
    loadOrderIntoCart(order);
    render(<Cart />);
    asCashier(() => press("Un de plus"), roles);
    expect(cartTotals().total).toBe(total);
    editingOrderStore.getState().exitEditMode();
  });

  it("takes off the offered beer, and none of those that were ordered with it", () => {
    for (let beers = 0; beers < 3; beers += 1) ring();
    offer(1);
    render(<Cart />);
    asCashier(() => press("Retirer Blonde pression"));
    expect(lines()).toEqual([[2, undefined]]);
  });

  it("takes the menu that is pressed for the offered one, and not that with other dishes", () => {
    const dishes = ["bavette", "burger-vegetal"];
    for (const productId of dishes)
      CartStore.getState().addComboItem({ id: "midi", name: "Menu" }, [{ stepId: "plat", productId }], 15);
    offer();
    render(<Cart />);
    const menus = () => CartStore.getState().items.map((line) => line.comboSelections?.[0]?.productId);
    asCashier(() => {
      press("Un de plus");
      expect(menus()).toEqual([...dishes, "bavette"]);
      press("Retirer Menu");
      press("Retirer Menu");
    });
    expect(menus()).toEqual(["burger-vegetal"]);
  });
});

it.each([
  ["its server does not say what they cost", { price: 0 }],
  ["the menu has them no more", { name: "Lardons" }],
])("sells one more of a dish with options at its price, though %s", async (_why, said) => {
  const bacon = { id: "x-bacon", name: "Bacon", price: 2, groupId: "supplements", groupName: "Suppléments" };
  const burger = { menuItemId: "burger-poulet", name: "Burger", price: 17.9, quantity: 1, selectedOptions: [bacon] };
  const { order } = await createOrder({ restaurantId: COMPTOIR.id, items: [burger] });
  await catalogStore.getState().loadMenu();
  editingOrderStore.getState().enterEditMode(order);
  const asSaid = (item: OrderItem) => ({ ...item, options: item.options?.map((own) => ({ ...own, ...said })) });
  loadOrderIntoCart({ ...order, items: order.items.map(asSaid) });
  render(<Cart />);
  press("Un de plus");
  expect(CartStore.getState().items).toMatchObject([{ quantity: 2, price: 17.9 }]);
});
