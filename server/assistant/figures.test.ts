import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";
import { answerFromFigures } from "./figures";

let server: TestServer;
let clock = new Date("2026-06-08T10:00:00Z");
beforeAll(async () => {
  server = await startTestServer({ now: () => clock });
});
afterAll(() => server.dispose());

async function sell(at: string, name: string, price: number) {
  clock = new Date(at);
  const call = demoClient(server);
  const { order } = (
    await call("POST", "/api/orders", {
      restaurantId: COMPTOIR.id,
      items: [],
      customItems: [{ name, price, quantity: 1 }],
    })
  ).body;

  await call("POST", "/api/payments/counter", { orderId: order.id });
  await call("POST", "/api/payments/counter/confirm", { orderId: order.id, deviceId: "till", paymentMethod: "CASH" });
}

const ask = (question: string) =>
  answerFromFigures(server.context.store, COMPTOIR.id, question, clock, true)?.answer.replaceAll(/\s/g, " ");

it("counts the lunches of a week without its evenings", async () => {
  await sell("2026-06-08T10:30:00Z", "Salade", 10);
  await sell("2026-06-08T18:30:00Z", "Steak", 100);
  await sell("2026-06-09T10:30:00Z", "Salade", 12);
  await sell("2026-06-09T18:30:00Z", "Steak", 200);
  expect(ask("Mes ventes du midi cette semaine ?")).toBe(
    "Sur les sept derniers jours midi : 22,00 € pour 2 commandes, soit 11,00 € en moyenne.",
  );
  expect(ask("Mes ventes du soir cette semaine ?")).toContain("300,00 € pour 2 commandes");
  expect(ask("Combien de commandes hier midi ?")).toContain("Hier midi : 10,00 € pour 1 commande,");
  expect(ask("Quels plats se vendent le soir cette semaine ?")).toMatch(
    /^Sur les sept derniers jours \(journées entières\), les meilleures ventes : 1. Steak/,
  );
});
