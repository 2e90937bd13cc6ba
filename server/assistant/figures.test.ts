/*
 * Sells through the API of a test server and then puts questions straight to `answerFromFigures`,
 * on the same store. The tests share one server and one clock, and the sales add up: what the
 * first test sells is part of the figures that the questions below expect. They therefore have to
 * run in the order in which they stand.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { COMPTOIR } from "../demo/signIn";
import { demoClient } from "../testing/demoClient";
import { startTestServer, type TestServer } from "../testing/testServer";
import { answerFromFigures } from "./figures";

let server: TestServer;
/**
 * The server reads this variable whenever it asks for the time, so assigning it moves the server
 * to another moment.
 */
let clock = new Date("2026-06-08T10:00:00Z");
beforeAll(async () => {
  server = await startTestServer({ now: () => clock });
});
afterAll(() => server.dispose());

/**
 * An order counts as sold here once its counter payment is opened and then confirmed, in cash. The
 * clock is set first, so that all three calls happen at `at`.
 */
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

/**
 * French number formatting puts non-breaking spaces into amounts; they become plain ones, so that
 * the expected texts can be typed normally. A question without an answer stays `undefined`.
 */
const ask = (question: string) =>
  answerFromFigures(server.context.store, COMPTOIR.id, question, clock, true)?.answer.replaceAll(/\s/g, " ");

// The hours of a service are local ones: 10:30 UTC already counts as lunch, which begins at 11.
// The two lunches make 10 + 12 = 22, or 11 on average, and the evenings 100 + 200 = 300.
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
  // Best sellers are not cut by service over several days, so the answer has to say that it covers
  // whole days.
  expect(ask("Quels plats se vendent le soir cette semaine ?")).toMatch(
    /^Sur les sept derniers jours \(journées entières\), les meilleures ventes : 1. Steak/,
  );
});

describe("a question", () => {
  // Adds the one sale of 2025, then returns to the evening of 9 June 2026 for an order that is
  // left unpaid. This runs after the test above, whose sales are already in the store.
  beforeAll(async () => {
    await sell("2025-12-20T12:00:00Z", "Buffet", 40);
    clock = new Date("2026-06-09T19:00:00Z");
    const later = { customerId: "ines-ferreira", paymentDeferred: true };
    const customItems = [{ name: "Café", price: 8.5, quantity: 1 }];
    await demoClient(server)("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [], customItems, ...later });
  });

  // 8 June has 10 + 100 = 110 and 9 June 12 + 200 = 212, together 322 for 4 orders. The unpaid
  // coffee is not among those sales; its 8.50 shows only in the question about what is owed. Each
  // text is a part of the answer, not the whole of it.
  it.each([
    ["Chiffre d'affaires de décembre ?", "En décembre 2025 : 40,00 € pour 1 commande"],
    ["Les recettes du mois de décembre 2025", "En décembre 2025 : 40,00 €"],
    ["Mes ventes en mai", "En mai 2026 : 0,00 € pour 0 commande"],
    ["Le CA du mois dernier", "En mai 2026 : 0,00 €"],
    ["chiffre d'affaires de juin", "En juin 2026 : 322,00 € pour 4 commandes"],
    ["Mes ventes de 2025", "En 2025 : 40,00 €"],
    ["Combien de commandes l'année dernière ?", "En 2025 : 40,00 €"],
    ["Combien de commandes la semaine dernière ?", "La semaine dernière (du 1 juin 2026 au 7 juin 2026) : 0,00 €"],
    ["Et les ventes d'avant-hier ?", "Avant-hier : 0,00 €"],
    ["Mes ventes de lundi", "Le 8 juin 2026 : 110,00 €"],
    ["Mes ventes du 9 juin", "Le 9 juin 2026 : 212,00 €"],
    ["Combien de commandes ces 14 derniers jours ?", "Sur les 14 derniers jours : 322,00 €"],
    ["Comment se sont passées mes ventes cette semaine ?", "Sur les sept derniers jours : 322,00 €"],
    ["Mes ventes ?", "Aujourd'hui : 212,00 €"],
    ["Le CA du jour", "Aujourd'hui : 212,00 €"],
    ["Les recettes de la journée ?", "Aujourd'hui : 212,00 €"],
    ["Mes ventes du 5 au 8 juin", "Du 5 juin 2026 au 8 juin 2026 : 110,00 €"],
    ["Le CA entre le 15 décembre et le 8 janvier", "Du 15 décembre 2025 au 8 janvier 2026 : 40,00 €"],
    ["Mes ventes du 5 au 8", "Je n'ai pas compris « 5 », « 8 »."],
    ["CA de Karim", "Je n'ai pas compris « Karim »."],
    ["Ventes de vins hier ?", "Je n'ai pas compris « vins »."],
    ["Quels vins se vendent le plus ?", "Je n'ai pas compris « vins »."],
    ["Le CA de la terrasse ce midi", "Je n'ai pas compris « terrasse »."],
    [
      "Bonjour, peux-tu me donner le chiffre d'affaires du restaurant hier soir s'il te plaît ?",
      "Hier soir : 100,00 €",
    ],
    ["Combien avons-nous fait de ventes aujourd'hui ?", "Aujourd'hui : 212,00 €"],
    ["Quels sont mes produits les plus vendus ce mois ?", "Sur les trente derniers jours, les meilleures ventes"],
    ["Quels produits se vendent le moins ?", "Aujourd'hui, les moins vendus"],
    ["Qui sont mes meilleurs clients ce mois-ci ?", "Sur les trente derniers jours"],
    ["Quelle part du CA est payée en carte ?", "Aujourd'hui : espèces 100 %"],
    ["Combien de plats du jour vendus ?", "Aujourd'hui, les meilleures ventes"],
    ["Mes ventes de début décembre", "Je ne sais pas répondre pour cette période."],
    ["Mes ventes depuis janvier", "Je ne sais pas répondre pour cette période."],
    ["Ventes de décembre et janvier", "Je ne sais pas répondre pour cette période."],
    ["Mes ventes de cet après-midi", "Je ne sais pas répondre pour cette période."],
    ["Combien de clients hier ?", "Je ne compte les clients que sur les trente derniers jours."],
    ["Combien de commandes annulées hier ?", undefined],
    ["Combien d'impayés ?", "1 commande impayée, 8,50 € à encaisser."],
    ["Les impayés de décembre ?", "En décembre 2025 : aucune commande impayée."],
  ])("gets its own answer, or is said to have none: %s", (question, answer) => {
    const found = ask(question);
    // `undefined` means that the question is not one for these figures, which differs from a
    // refusal in words, and `toContain` could not check it.
    if (answer === undefined) expect(found).toBeUndefined();
    else expect(found).toContain(answer);
  });
});
