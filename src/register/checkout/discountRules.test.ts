import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { pinLogin } from "@/core/staff/staffService";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { demoClient } from "../../../server/testing/demoClient";
import { CartStore } from "../cart/CartStore";
import { catalogStore } from "../catalog/catalogStore";
import { handlePaymentChoice } from "./handlePaymentChoice";
import { processOrder } from "./processOrder";

let backEnd: BackEnd;
const allOrders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

/** As the team changes places at a till. */
async function as(id: string): Promise<void> {
  const { token, user } = await pinLogin(id, COMPTOIR.members.find((member) => member.id === id)?.pin ?? "");
  authStore.getState().setAuth(token, user, "");
}

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn("claire@comptoir.example", demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  await catalogStore.getState().loadMenu();
});
afterEach(() => {
  CartStore.getState().clear();
  notifStore.setState({ notifs: [] });
  for (const { id } of allOrders()) kinds(backEnd.context.store).orders.remove(COMPTOIR.id, id);
});
afterAll(() => backEnd.dispose());

const ring = () =>
  CartStore.getState().addItem({
    menuItemId: "bavette",
    name: "Bavette",
    price: catalogStore.getState().menuItemById.get("bavette")?.price ?? 0,
  });

const rules = (discountRoles: string) =>
  backEnd.context.store.saveSetting(COMPTOIR.id, "sales-rules", { discountRoles });

it("says who collects what the owner discounted, where the server lets no cashier do so", async () => {
  rules("OWNER");
  ring();
  CartStore.getState().setDiscount({ type: "percent", value: 10 });
  await as("lea");
  await processOrder("CASH");
  expect([toasts(), allOrders()]).toEqual([[expect.stringMatching(/réservées.*peut continuer/)], []]);
  await as("claire");
});

it("lets a cashier collect what the owner discounted, and grant nothing themselves", async () => {
  backEnd.knowAdditions();
  rules("OWNER");
  ring();
  CartStore.getState().setDiscount({ type: "percent", value: 10 });
  await as("lea");
  await processOrder("CASH");
  expect([toasts(), allOrders()]).toMatchObject([
    ["Commande encaissee"],
    [{ paymentStatus: "SUCCEEDED", discountGrantedBy: "claire", userId: "lea" }],
  ]);

  ring();
  CartStore.getState().setDiscount({ type: "percent", value: 10 });
  await processOrder("CASH");
  expect(allOrders()).toHaveLength(1);
  // Nor in the name of an owner who never was at this till.
  const discount = { type: "amount", value: 1, grantedBy: "claire" };
  expect(
    (
      await demoClient(backEnd, "lea")("POST", "/api/orders", {
        restaurantId: COMPTOIR.id,
        items: [{ productId: "the", quantity: 1 }],
        discount,
      })
    ).status,
  ).toBe(403);
  rules("ALL");
  await as("claire");
});

it("adds no discount to a group that does not add up, whenever its customer was chosen", async () => {
  const group = kinds(backEnd.context.store).customerGroups.get(COMPTOIR.id, "equipe");
  ring();
  CartStore.getState().setDiscount({ type: "amount", value: 2 });
  // In the payment dialog, or on the customer's screen, after the pay button was pressed.
  CartStore.getState().setCustomerGroup({ ...group, source: "customer" });
  await handlePaymentChoice("CARD");
  await processOrder("CASH");
  expect([allOrders(), CartStore.getState().items.length]).toEqual([[], 1]);
  expect(new Set(toasts())).toEqual(
    new Set([
      "La remise Repas du personnel ne se cumule pas : retirez la remise manuelle ou la fidelite pour encaisser.",
    ]),
  );
  const both = {
    restaurantId: COMPTOIR.id,
    items: [{ productId: "bavette", quantity: 1 }],
    customerGroupId: "equipe",
    discount: { type: "amount", value: 2 },
  };

  expect((await demoClient(backEnd, "claire")("POST", "/api/orders", both)).body.code).toBe("GROUP_NOT_STACKABLE");
  CartStore.getState().setDiscount(null);
  await processOrder("CASH");
  expect(allOrders()).toMatchObject([{ paymentStatus: "SUCCEEDED", customerGroupId: "equipe" }]);
});
