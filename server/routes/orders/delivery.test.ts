/*
 * Checks the address suggestions and the matching of an address to a delivery zone, through real
 * calls to a test server filled with demo data. The server and its client are set up once for all
 * tests. That works because the tests only read, so they can run in any order.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { type DemoClient, demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";

let server: TestServer;
let call: DemoClient;

beforeAll(async () => {
  server = await startTestServer();
  call = demoClient(server, "lea");
});
afterAll(() => server.dispose());

/**
 * The address is encoded because spaces, commas and accents would otherwise break the query
 * string.
 */
const match = async (address: string) =>
  (await call("GET", `/api/admin/delivery-zones/match?address=${encodeURIComponent(address)}`)).body;

it("suggests streets from what was typed so far, with the house number in place", async () => {
  const suggest = async (text: string) =>
    (await call("GET", `/api/geocoding/suggest?q=${encodeURIComponent(text)}`)).body.data;

  expect(await suggest("12 bis rue merc")).toEqual([
    { label: "12 bis Rue Mercière, 69002 Lyon", street: "12 bis Rue Mercière", postalCode: "69002", city: "Lyon" },
  ]);
  // Typed without the ligature of "bœuf", the street must still be found, and found once.
  expect(await suggest("rue du boeuf")).toHaveLength(1);
  // A house number alone names no street, so nothing is suggested.
  expect(await suggest("12")).toEqual([]);
  expect(await suggest("zzz")).toEqual([]);
});

// An undefined zone means that no match is expected. In the fourth row, 69001 stands before the
// street and must be read as a house number: the expected zone is that of rue Garibaldi, not the
// centre.
it.each([
  ["a street of the centre", "12 rue merciere", "centre"],
  ["a suggestion taken whole", "3 Cours Vitton, 69006 Lyon", "rive-gauche"],
  ["an unknown street with its postal code", "4 impasse des Lilas 69003", "rive-gauche"],
  ["a house number that looks like a postal code", "69001 rue Garibaldi", "rive-gauche"],
  ["a known street where no zone reaches", "5 rue Saint-Jean", undefined],
  ["a known street name in another town", "5 rue Victor Hugo 75001 Paris", undefined],
  ["a known street name in a town that is named without its code", "5 rue Victor Hugo, Villeurbanne", undefined],
  ["nothing that can be found", "chez le voisin", undefined],
])("matches %s", async (_, address, zoneId) => {
  // The optional access turns an answer without data into undefined, which is what the rows
  // without a zone expect.
  expect((await match(address)).data?.id).toBe(zoneId);
});

it("gives the fee and the place it found", async () => {
  // Compares the whole body, so an additional field would fail the test. The label comes back with
  // its capitals and accent, though neither was typed.
  expect(await match("12 rue merciere")).toEqual({
    data: { id: "centre", name: "Presqu'île", deliveryFee: 3.5 },
    geocoded: { label: "12 Rue Mercière, 69002 Lyon" },
  });
});
