import { act, renderHook } from "@testing-library/react";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { CartStore, cartTotals } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { saveEditWithoutPayment } from "../checkout/edits/saveEdit";
import { loadOrderIntoCart } from "./editedOrder";
import { useProductPicker } from "./useProductPicker";

const DAY = 24 * 3_600_000;
/** A Tuesday, 18:50 in Paris. Happy hour ends at 19:00. */
const START = Date.parse("2026-03-03T17:50:00Z");
let backEnd: BackEnd;
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
});
afterAll(async () => {
  vi.useRealTimers();
  await backEnd.dispose();
});

const SMALL = { id: "b-demi", name: "Demi 25 cl", price: 0 };
const PINT = { id: "b-pinte", name: "Pinte 50 cl", price: 3.5 };

it.each([
  ["a restaurant's own server", false, 4, /4,00 € au lieu de 3,00 €/],
  ["our back end", true, 3, undefined],
])("another size after happy hour costs what the register says before, at %s", async (_, isOurs, base, notice) => {
  vi.setSystemTime(START + (isOurs ? DAY : 0));
  if (isOurs) backEnd.knowAdditions();
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "blonde", name: "Blonde", price: 3, quantity: 1, selectedOptions: [SMALL] }],
  });

  expect(order.totalAmount).toBe(3);
  vi.setSystemTime(Date.now() + DAY / 24);
  await catalogStore.getState().loadMenu();
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  const { result } = renderHook(useProductPicker);
  const [line] = CartStore.getState().items;
  act(() => result.current.editLineOptions(line?.cartId ?? "", "blonde", line?.selectedOptions ?? []));
  const { picked, confirmOptions } = result.current;
  if (!picked) return expect.fail();

  expect(picked.product.effectivePrice ?? picked.product.price).toBe(base);
  expect(picked.line?.notice ?? "").toMatch(notice ?? /^$/);
  act(() => confirmOptions(picked, [PINT], base + 3.5));
  expect(cartTotals().total).toBe(base + 3.5);
  expect(await saveEditWithoutPayment()).toBe(true);
  expect((await fetchOrder(order.id)).totalAmount).toBe(base + 3.5);
});
