/*
 * Runs the reservation endpoints through a real test server, as the demo clients claire and hugo.
 * Both tests write to the same server, so what one creates is still there for the next. The count
 * of three in the first test holds because the second, which adds a reservation with the same
 * telephone number, runs after it.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { type DemoClient, demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";

let server: TestServer;
let claire: DemoClient;
beforeAll(async () => {
  server = await startTestServer();
  claire = demoClient(server);
});
afterAll(() => server.dispose());

const PATH = "/api/admin/reservations";
const guest = { customerName: "Martin", customerPhone: "06 12 34 56 78", partySize: 4, source: "PHONE" };
const namesOf = async (query: string) =>
  (await claire("GET", `${PATH}?${query}`)).body.data.map(({ customerName }: { customerName: string }) => customerName);

it("lists a reservation on its day of the restaurant's calendar, past midnight too", async () => {
  // 00:30 on the 15th in Paris is still the 14th in UTC.
  const { id, status } = (await claire("POST", PATH, { ...guest, date: "2026-06-14T22:30:00.000Z" })).body.data;
  expect(status).toBe("CONFIRMED");
  await claire("POST", PATH, { ...guest, customerName: "Durand", date: "2026-06-15T18:30:00.000Z" });
  // 22:00 UTC is midnight in Paris in June, so Petit falls on the 16th. The end of a day is not
  // part of it.
  await claire("POST", PATH, { ...guest, customerName: "Petit", date: "2026-06-15T22:00:00.000Z" });
  expect(await namesOf("date=2026-06-14")).toEqual([]);
  expect(await namesOf("date=2026-06-15")).toEqual(["Martin", "Durand"]);
  expect((await claire("GET", `${PATH}?date=hier`)).status).toBe(400);

  // Only the status is sent. The guest's other fields must come back as they were created.
  expect((await claire("PUT", `${PATH}/${id}`, { status: "SEATED" })).body.data).toMatchObject({
    ...guest,
    status: "SEATED",
  });
  expect(await namesOf("date=2026-06-15&status=CONFIRMED")).toEqual(["Durand"]);
  const { customer } = (
    await claire("POST", "/api/admin/customers", { name: "Léa Martin", phone: "0612345678", consentGiven: true })
  ).body;

  // The customer's number has no spaces and the reservations' number does. All three are found,
  // Durand's and Petit's too, so the number links them and not the name.
  expect((await claire("GET", `/api/admin/customers/${customer.id}/reservations`)).body.data).toHaveLength(3);
});

it("lets whoever may not manage reservations seat the guests of a table, and nothing more", async () => {
  await claire("PUT", "/api/admin/team/members/hugo/permissions", { granted: [], revoked: ["manage_reservations"] });
  const hugo = demoClient(server, "hugo");
  const { id } = (await claire("POST", PATH, { ...guest, date: "2026-07-01T18:30:00.000Z" })).body.data;
  expect((await hugo("PUT", `${PATH}/${id}`, { status: "CANCELLED" })).status).toBe(403);
  // Seating is allowed only when it comes alone; the party size beside it makes this an ordinary
  // change.
  expect((await hugo("PUT", `${PATH}/${id}`, { status: "SEATED", partySize: 9 })).status).toBe(403);
  expect((await hugo("POST", PATH, { ...guest, date: "2026-07-01T18:30:00.000Z" })).status).toBe(403);
  expect((await hugo("PUT", `${PATH}/${id}`, { status: "SEATED" })).status).toBe(200);
});
