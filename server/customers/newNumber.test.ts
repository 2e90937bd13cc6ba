import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

// A customer changes their telephone number while something that they ordered is still open.

let server: TestServer;
let owner: DemoClient;
beforeAll(async () => {
  server = await startTestServer();
  owner = demoClient(server);
});
afterAll(() => server.dispose());

const balance = async (phone: string) => (await owner("GET", `/api/loyalty/lookup?phone=${phone}`)).body.data?.points;
const take = async (productId: string, more: object = {}) =>
  (await owner("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [{ productId, quantity: 1 }], ...more }))
    .body;

async function pay(orderId: string) {
  await owner("POST", "/api/payments/counter", { orderId });

  return (
    await owner("POST", "/api/payments/counter/confirm", {
      orderId,
      paymentMethod: "CASH",
      paymentDetails: {},
      deviceId: "till-1",
    })
  ).body;
}

const idOf = (answer: { order?: { id: string }; id?: string }) => answer.order?.id ?? answer.id ?? "";

it.each([
  ["a number that nobody had", "ines-ferreira", "0639980421", "0639980777", false],
  ["one that they had used at the kiosk", "yuki-tanaka", "0639980609", "0639980888", true],
])("keeps what open orders earn and give back, with %s", async (_which, customerId, former, phone, isKnown) => {
  const customer = { customerId, customerPhone: former };
  await pay(idOf(await take("entrecote", customer)));
  if (isKnown) await pay(idOf(await take("tartare", { customerPhone: phone })));
  const open = idOf(await take("the", customer));
  const paid = idOf(await take("the", customer));
  await pay(paid);
  const used = idOf(await take("the", { ...customer, loyaltyRedeem: { phone: former, points: 20 } }));
  const shareKey = `part-${isKnown}`;
  const table = idOf(await take("bavette"));
  await owner("POST", "/api/admin/table-loyalty-shares", {
    shareKey,
    orderIds: [table],
    phone: former,
    amountPaid: 5,
    redeem: { points: 5, maxValue: 5 },
  });
  const before = ((await balance(former)) ?? 0) + ((await balance(phone)) ?? 0);

  await owner("PUT", `/api/admin/customers/${customerId}`, { phone });
  expect(await balance(phone)).toBe(before);
  await pay(open);
  expect(await balance(phone)).toBe(before + 3);
  await owner("POST", "/api/payments/counter/reject", { orderId: used });
  expect(await balance(phone)).toBe(before + 23);
  await owner("DELETE", `/api/admin/table-loyalty-shares/${shareKey}`);
  expect(await balance(phone)).toBe(before + 28);
  await owner("POST", `/api/admin/orders/${paid}/refund`, {});
  expect(await balance(phone)).toBe(before + 25);
  expect((await balance(former)) ?? 0).toBe(0);
  // The cart of another till still has the former number.
  const late = await take("the", { ...customer, loyaltyRedeem: { phone: former, points: 20 } });
  expect(late.code).toBeUndefined();
});
