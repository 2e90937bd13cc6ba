import { expect, it } from "vitest";
import { type Call, Client } from "./call";

const sale = {
  items: [
    { productId: "cola", lineDiscount: { type: "percent", ours: { grantedBy: "lea" } }, ours: { shownPrice: 4 } },
  ],
  ours: { tableName: "4", pricedAt: undefined },
};
const photo = new FormData();

it.each([
  {
    server: "our back end",
    isOurs: true,
    sold: {
      items: [{ productId: "cola", lineDiscount: { type: "percent", grantedBy: "lea" }, shownPrice: 4 }],
      tableName: "4",
    },
    url: "/sales?page=1&unpaid=true",
    headers: { Authorization: "Bearer t", "x-always": "1", "idempotency-key": "one" },
    call: '{"printsItself":true}',
  },
  {
    server: "any other server",
    isOurs: false,
    sold: { items: [{ productId: "cola", lineDiscount: { type: "percent" } }] },
    url: "/sales?page=1",
    headers: { Authorization: "Bearer t" },
    call: undefined,
  },
])("says to $server what it knows, and no more", async ({ isOurs, sold, url, headers, call }) => {
  const calls: Call[] = [];

  const send = async (sent: Call) => {
    calls.push(sent);
    return { data: null, status: 200, headers: new Headers() };
  };

  const client = new Client("", send, { headers: { ours: { "x-always": "1" } } }, async () => isOurs);

  await client.post("/sales", sale, {
    params: { page: 1, ours: { unpaid: true } },
    headers: { Authorization: "Bearer t", ours: { "idempotency-key": "one" } },
  });
  await client.patch("/fire", { ours: { printsItself: true } });
  await client.post("/upload", photo);

  const [first, second, third] = calls;
  expect([first?.url, JSON.parse(String(first?.body))]).toEqual([url, sold]);
  const { Accept: _accept, "Content-Type": type, ...others } = first?.headers ?? {};
  expect([type, others]).toEqual(["application/json", headers]);
  expect([second?.body, "Content-Type" in (second?.headers ?? {})]).toEqual([call, isOurs]);
  expect(third?.body).toBe(photo);
});
