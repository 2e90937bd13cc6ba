/*
 * Runs the assistant's components and functions against a test back end that the whole file
 * shares, with one category and one dish at 10. Some tests ask a question in the panel and look at
 * the page, at the notices in notifStore or at the back end's own store; others call the functions
 * behind the cards directly. Data outlives a test, so the one that changes the dish's price puts
 * it back, and the 20 % limit is worked out on that 10. The last test logs out, so tests that need
 * the session come before it.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { virtualKeyboardStore } from "@/ui/keyboard";
import { withTargets } from "../../../server/assistant/menu";
import { AssistantLauncher } from "./AssistantLauncher";
import { AssistantMessage } from "./AssistantMessage";
import { AssistantPanel } from "./AssistantPanel";
import { assistantSwitch } from "./assistantSwitch";
import { assistantContextFor } from "./pageContexts";
import { checkProposedPriceChange, describeAction, executeProposedAction } from "./proposedActions";

let backEnd: BackEnd;
let soupId = "";
let categoryId = "";
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
  categoryId = (await getClient().post<{ category: { id: string } }>("/api/admin/categories", { name: "Plats" })).data
    .category.id;
  soupId = (
    await getClient().post<{ product: { id: string } }>("/api/admin/products", { name: "Soupe", categoryId, price: 10 })
  ).data.product.id;
});
beforeEach(() => notifStore.setState({ notifs: [] }));
// Done even after a test that fails half-way, so that neither a dropped answer nor a changed
// environment reaches the next one.
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  vi.unstubAllEnvs();
});
afterAll(() => backEnd.dispose());

/**
 * The texts of the notices shown since the test began, as the list is emptied before each test.
 */
const said = () => notifStore.getState().notifs.map(({ message }) => message);

/**
 * Sends the question without waiting for the answer, so callers wait for it with findBy or
 * waitFor.
 */
const ask = async (question: string) => {
  fireEvent.change(screen.getByPlaceholderText("Votre question..."), { target: { value: question } });
  fireEvent.click(screen.getByRole("button", { name: "Envoyer" }));
};

const openPanel = () => render(<AssistantPanel onClose={() => undefined} pageLabel="caisse" greeting="Bonjour" />);

it.each([
  ["our back end", true],
  ["a restaurant's own server", false],
])("answers from the figures of %s, and changes a price when told to", async (_server, additions) => {
  // With the additions the card starts with the name of the dish; without them its text starts at
  // the new price.
  if (additions) backEnd.knowAdditions();
  openPanel();
  await ask("Combien de ventes hier ?");
  expect(await screen.findByText(/^Hier : 0,00/)).toBeTruthy();
  await ask("Mets la soupe à 11,50 €");
  // The card names the dish itself: a label may say anything.
  expect(await screen.findByText(additions ? /^Soupe · Nouveau prix : 11,50/ : /^Nouveau prix : 11,50/)).toBeTruthy();
  fireEvent.click(await screen.findByRole("button", { name: "Appliquer" }));
  expect(await screen.findByRole("button", { name: "Appliqué" })).toBeTruthy();
  // 11.50 is 15 % above 10, within the limit, so the write goes through.
  expect(backEnd.context.store.kind<{ id: string; price: number }>("product").get("bistro", soupId).price).toBe(11.5);
  // Later tests count on a price of 10.
  await getClient().put(`/api/admin/products/${soupId}`, { price: 10 });
});

it("says before anybody presses that a price would change too much", async () => {
  openPanel();
  await ask("Mets la soupe à 15 €");
  await screen.findByText(/change un prix de 20 % au plus, et il est de 10,00/);
  expect(screen.getByRole("button", { name: "Appliquer" })).toHaveProperty("disabled", true);
  // 12.01 is one cent past the limit: 201 × 100 = 20100 is more than 1000 × 20 = 20000.
  const action = { type: "ADJUST_PRODUCT_PRICE", label: "", payload: { productId: soupId, newPrice: 12.01 } };
  // The argument is the price known when the change was offered: none, the present 10, or an 11
  // that no longer holds. The refusal comes back as text.
  const refusal = (offered?: number) =>
    executeProposedAction(action, "k", offered === undefined ? undefined : new Map([[soupId, offered]])).catch(String);

  // The price has changed since only when it has.
  expect(await Promise.all([refusal(), refusal(10), refusal(11)])).toEqual([
    expect.stringContaining("20 % au plus"),
    expect.stringContaining("20 % au plus"),
    expect.stringContaining("Le prix a change depuis"),
  ]);
});

it("can be asked on the till's own keyboard", () => {
  render(<AssistantLauncher />, { wrapper: MemoryRouter });
  fireEvent.click(screen.getByRole("button", { name: "Ouvrir l'assistant VARNO IA" }));
  act(() => virtualKeyboardStore.getState().setVisible(true));
  // No hidden ancestor may cover the panel while the keyboard is up, or the field being typed in
  // would vanish.
  expect(screen.getByPlaceholderText("Votre question...").closest("[hidden]")).toBeNull();
  act(() => virtualKeyboardStore.getState().setVisible(false));
});

it("waits for a slow language model, and does not take it for a dead server", async () => {
  // A spy without a replacement: the real call still goes out, and its options can be read
  // afterwards.
  const asked = vi.spyOn(getClient(), "post");
  openPanel();
  await ask("Mes ventes ?");
  expect(await screen.findByText(/^Aujourd'hui/)).toBeTruthy();
  // The server itself gives up on the model after half a minute.
  expect(asked.mock.calls[0]?.[2]?.timeout).toBeGreaterThan(30_000);
  asked.mockRestore();
});

it("takes back a question that got no answer", async () => {
  openPanel();
  backEnd.faults.dropAnswer = ({ url }) => url.includes("assistant");
  await ask("Mes clients ?");
  await vi.waitFor(() => expect(said()).toEqual(["Erreur assistant IA"]));
  expect(screen.queryByText("Mes clients ?")).toBeNull();
});

it("keeps the key of the language model to the server, and says when the model is away", async () => {
  const heard: Array<{ key: string | undefined; model: string }> = [];
  let instructions = "";
  // Replaced later in the test, as the server below reads it at each request. The content is JSON
  // inside a text, holding both the answer and its proposals.
  let answer = {
    status: 200,
    body: JSON.stringify({
      choices: [
        {
          message: {
            content:
              '{"answer":"Bonne idée","proposedActions":[{"type":"DROP_TABLES","label":"Tout effacer","payload":{}}]}',
          },
        },
      ],
    }),
  };
  const model: Server = createServer((request, response) => {
    let text = "";
    request.on("data", (part: Buffer) => (text += part.toString()));
    request.on("end", () => {
      // The page's own fetch stands in for that of the back end here, and asks before it posts.
      const open = {
        "access-control-allow-origin": "*",
        "access-control-allow-headers": "authorization, content-type",
      };

      // The preflight has no body, so it must be answered before the text is parsed: JSON.parse of
      // an empty text throws.
      if (request.method === "OPTIONS") return void response.writeHead(204, open).end();

      instructions = JSON.parse(text).messages[0].content;
      heard.push({ key: request.headers.authorization, model: JSON.parse(text).model });
      response.writeHead(answer.status, { ...open, "content-type": "application/json" }).end(answer.body);
    });
  });

  // Port 0 lets the system pick a free one, which is known only once the server listens; the
  // address is read after that.
  await new Promise<void>((resolve) => model.listen(0, "127.0.0.1", resolve));
  vi.stubEnv("ASSISTANT_URL", `http://127.0.0.1:${(model.address() as AddressInfo).port}/chat`);
  vi.stubEnv("ASSISTANT_MODEL", "maison");
  vi.stubEnv("ASSISTANT_KEY", "tres-secret");
  openPanel();
  await ask("Une idée ?");
  expect(await screen.findByText("Bonne idée")).toBeTruthy();
  expect(heard).toEqual([{ key: "Bearer tres-secret", model: "maison" }]);
  expect(document.body.textContent).not.toContain("secret");
  // It cannot propose a change of a dish whose id it does not know.
  expect(instructions).toContain(`productId ${soupId}: Soupe`);
  // An action that the till does not know can be read, not applied.
  expect(screen.getByRole("button", { name: "Appliquer" })).toHaveProperty("disabled", true);
  // From here on the model fails, so the next question must end in a notice.
  answer = { status: 500, body: "{}" };
  await ask("Encore ?");
  await vi.waitFor(() => expect(said()).toContain("Assistant IA indisponible pour le moment. Reessayez plus tard."));
  await new Promise((resolve) => model.close(resolve));
});

it("does an action once, although its answer was lost", async () => {
  backEnd.knowAdditions();
  const action = { type: "CREATE_CATEGORY", label: "Créer", payload: { name: "Tartes" } };
  // The back end does the work but its answer is lost, so the card goes back to idle after the
  // first press.
  backEnd.faults.dropAnswer = ({ url }) => url.includes("categories");
  render(
    <ul>
      <AssistantMessage message={{ id: 1, role: "assistant", content: "Voici", proposedActions: [action] }} />
    </ul>,
  );
  fireEvent.click(screen.getByRole("button", { name: "Appliquer" }));
  await vi.waitFor(() => expect(said()).toHaveLength(1));
  backEnd.faults.dropAnswer = () => false;
  // The same mounted card sends the same key, by which the back end knows the repeat and makes no
  // second category.
  fireEvent.click(screen.getByRole("button", { name: "Appliquer" }));
  await screen.findByRole("button", { name: "Appliqué" });
  expect(
    backEnd.context.store
      .kind<{ id: string; name: string }>("category")
      .list("bistro")
      .filter(({ name }) => name === "Tartes"),
  ).toHaveLength(1);
});

it("checks a proposal before anything is written", async () => {
  // 12 is exactly 20 % above 10 and passes, since 200 × 100 is not more than 1000 × 20.
  await expect(checkProposedPriceChange(soupId, 12)).resolves.toBeUndefined();
  await expect(checkProposedPriceChange(soupId, 12.01)).rejects.toThrow("10,00");
  await expect(checkProposedPriceChange("gone", 12)).rejects.toThrow("introuvable");
  await expect(executeProposedAction({ type: "UNKNOWN", label: "", payload: {} }, "k")).rejects.toThrow("pas reconnue");
  // A word is no number, an empty id names nothing and a price below 0 is out of range; none of
  // the three gets a description, so their cards could not be applied.
  expect(
    [
      { productId: soupId, newPrice: "neuf" },
      { productId: "", newPrice: 9 },
      { productId: soupId, newPrice: -1 },
    ].map((payload) => describeAction({ type: "ADJUST_PRODUCT_PRICE", label: "", payload })),
  ).toEqual([undefined, undefined, undefined]);
  expect([assistantContextFor("/customers/7").label, assistantContextFor("/tables").label]).toEqual([
    "ecran des clients et de la fidélité",
    "ecran d'accueil de la caisse",
  ]);
});

it("says which dishes an offer is for, and when it is for all of them", async () => {
  backEnd.knowAdditions();
  // more is spread last, so a case can also take the kind of discount away by setting it to
  // undefined.
  const offer = (more: object) => ({
    type: "CREATE_OFFER",
    label: "",
    payload: { name: "Soupe du soir", discountType: "PERCENT", discountValue: 10, ...more },
  });
  const shown = (more: object) =>
    withTargets(backEnd.context.store, "bistro", [offer(more)]).map((action) => describeAction(action));

  expect(shown({ productIds: [soupId] })).toEqual(["Soupe · Nouvelle offre Soupe du soir : −10 %"]);
  expect(shown({ categoryIds: [categoryId] })).toEqual(["Plats · Nouvelle offre Soupe du soir : −10 %"]);
  expect(shown({})).toEqual(["Nouvelle offre Soupe du soir sur toute la carte : −10 %"]);
  // One id that does not exist is enough to block the whole offer, and so is a missing kind of
  // discount.
  expect([shown({ productIds: [soupId, "gone"] }), shown({ discountType: undefined })]).toEqual([
    [undefined],
    [undefined],
  ]);
});

it("moves a stock once, and only in ways that the stock knows", async () => {
  backEnd.knowAdditions();
  await getClient().put(`/api/admin/stock/${soupId}`, { quantity: 5 });
  const action = (movementType: string, quantity: number) => ({
    type: "ADJUST_STOCK",
    label: "",
    payload: { productId: soupId, movementType, quantity, reason: "Renversée" },
  });

  expect([
    describeAction(action("WASTE", 2)),
    describeAction(action("STEAL", 2)),
    describeAction(action("OUT", -2)),
  ]).toEqual(["Mouvement de stock : Casse -2", undefined, undefined]);
  // The same key twice stands for a repeated press: 5 − 2 = 3 remains, where two movements would
  // leave 1.
  for (let press = 0; press < 2; press++) await executeProposedAction(action("WASTE", 2), "one-press");
  expect(
    (await getClient().get<{ data: { id: string }[] }>("/api/admin/stock/products")).data.data.find(
      ({ id }) => id === soupId,
    ),
  ).toMatchObject({ quantity: 3 });
});

it("lets nobody ask without end", async () => {
  // Gives the status instead of rejecting, so that the loop below can end on a refusal; undefined
  // stands for a failure without a response.
  const ask = () =>
    getClient()
      .post("/api/admin/assistant/chat", { message: "Mes ventes ?" })
      .then(
        () => 200,
        (error: { response?: { status: number } }) => error.response?.status,
      );

  let answered = 0;
  // The bound of 100 ends the loop if no limit steps in. Earlier tests put questions to this same
  // back end, and the count is checked as a range, 41 to 60, not as one exact number.
  while (answered < 100 && (await ask()) === 200) answered += 1;
  expect(answered).toBeGreaterThan(40);
  expect(answered).toBeLessThanOrEqual(60);
});

it("is not gone for the next restaurant on this device because the former one had switched it off", () => {
  assistantSwitch.getState().receive(false);
  authStore.getState().logout();
  // Logging out puts the switch back on, through the listener that assistantSwitch registers.
  expect(assistantSwitch.getState().isEnabled).toBe(true);
});
