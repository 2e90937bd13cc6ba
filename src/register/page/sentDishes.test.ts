import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { createOrder, fetchOrder } from "@/core/orders/service/orderService";
import { refreshRights } from "@/core/permissions/permissionsStore";
import { getPermissions } from "@/core/permissions/usePermissions";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { saveEditWithoutPayment } from "../checkout/edits/saveEdit";
import { loadOrderIntoCart } from "./editedOrder";

const restaurantId = COMPTOIR.id;
const [GLASS, JUG, BOTTLE] = [
  { id: "v-verre", name: "Verre 12 cl", price: 0 },
  { id: "v-pichet", name: "Pichet 50 cl", price: 12 },
  { id: "v-bouteille", name: "Bouteille 75 cl", price: 21 },
];

async function as(id: "claire" | "lea") {
  const { token, user } = await loginWithPassword(
    "",
    COMPTOIR.members.find((member) => member.id === id)?.email ?? "",
    demoPassword(),
  );

  authStore.getState().setAuth(token, user, "");
  await refreshRights();
  await vi.waitFor(() => expect(getPermissions().can("void_item")).toBe(id === "claire"));
}

/** Opens it in the register, and gives the ids of its lines. */
async function edit({ id }: Order): Promise<string[]> {
  const order = await fetchOrder(id);
  editingOrderStore.getState().enterEditMode(order);
  loadOrderIntoCart(order);
  notifStore.setState({ notifs: [] });
  return order.items.map((line) => line.id);
}

describe.each([false, true])(
  "an order that is ready, changed by who may cancel no dish (plain server: %s)",
  (plain) => {
    let backEnd: BackEnd;
    beforeAll(async () => {
      backEnd = await openPageOnBackEnd({ additions: !plain });
      backEnd.context.sessions.accounts.patch(restaurantId, "lea", {
        overrides: { granted: [], revoked: ["void_item", "apply_discount"] },
      });
      await as("claire");
      await catalogStore.getState().loadMenu();
    });
    afterAll(async () => {
      editingOrderStore.getState().exitEditMode();
      CartStore.getState().clear();
      await backEnd.dispose();
    });

    async function ready(more: object = {}) {
      await as("claire");
      const items = [
        { menuItemId: "saumon", quantity: 2 },
        { menuItemId: "cotes-du-rhone", quantity: 1, selectedOptions: [JUG] },
        { menuItemId: "creme-brulee", quantity: 1, isHeld: true },
      ];
      const { order } = await createOrder({ restaurantId, items, ...more });
      await getClient().put(`/api/admin/kds/${order.id}/status`, { status: "READY" });
      return order;
    }

    it("keeps what was sent as it is, and lets the rest be changed", async () => {
      const order = await ready();
      await as("lea");
      const [salmon = "", wine = "", dessert = ""] = await edit(order);
      const { setItemHold, updateItemOptions, removeItem, items } = CartStore.getState();
      setItemHold(salmon, true);
      expect(notifStore.getState().notifs).toMatchObject([
        { message: expect.stringContaining("La cuisine a déjà cet article") },
      ]);
      updateItemOptions(wine, [GLASS], 5.5);
      expect(CartStore.getState().items).toEqual(items);

      updateItemOptions(wine, [BOTTLE], 26.5);
      expect(CartStore.getState().items[1]?.price).toBe(26.5);
      // A slip of the finger is taken back.
      updateItemOptions(wine, [JUG], 17.5);
      removeItem(dessert);
      expect(CartStore.getState().items).toMatchObject([{ isHeld: false }, { price: 17.5 }]);
      expect(await saveEditWithoutPayment()).toBe(true);
    });

    // What follows only our back end remembers.
    if (plain) return;

    it("keeps a dish that the owner has put on hold since, and the name on the owner's discount", async () => {
      const order = await ready();
      const [salmon = ""] = await edit(order);
      CartStore.getState().setItemHold(salmon, true);
      CartStore.getState().setDiscount({ type: "percent", value: 50 });
      expect(await saveEditWithoutPayment()).toBe(true);
      await as("lea");
      await edit(order);
      CartStore.getState().removeItem(salmon);
      expect(CartStore.getState().items).toHaveLength(3);
      expect(await saveEditWithoutPayment()).toBe(true);
      expect(
        (await getClient().get<{ order: { discountGrantedBy?: string } }>(`/api/admin/orders/${order.id}`)).data.order
          .discountGrantedBy,
      ).toBe("claire");
    });
  },
);
