import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { customerApiAdapter as client } from "@/customers/client/customerApiAdapter";
import { createCustomer, createCustomerGroup, listCustomerGroups, searchCustomers } from "@/customers/customerService";
import { adjustLoyaltyPoints, listLoyaltyTransactions } from "@/customers/loyaltyService";
import { kinds } from "../../server/model";
import { actionErrorMessage, describeAction, executeProposedAction } from "./assistant/proposedActions";
import { campaignFailureText, createCampaign } from "./customers/campaigns/campaigns";
import { createKioskProfile, DEFAULT_KIOSK_PROFILE, fetchKioskProfiles } from "./kiosks/profiles/kioskProfiles";
import { EmployeeSidePanel } from "./team/employees/EmployeeSidePanel";

const mails: string[] = [];
let backEnd: BackEnd;
/** The next write does not get as far as its endpoint. */
let isNextWriteLost = false;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    demo: "none",
    messengers: { EMAIL: async ({ to }) => mails.push(to) > 0 },
    extend: (app) =>
      void app.addHook("onRequest", async ({ method }, reply) => {
        if (method !== "POST" || !isNextWriteLost) return;
        isNextWriteLost = false;
        return reply.status(504).send();
      }),
  });
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
  await createCustomer(client, { name: "Léa", email: "lea@example.com", consentGiven: true });
  const createdAt = new Date().toISOString();
  kinds(backEnd.context.store).loyaltyAccounts.put("bistro", {
    id: "lea",
    phone: "0639980101",
    customerName: "Léa",
    points: 30,
    totalEarned: 30,
    totalRedeemed: 0,
    createdAt,
    updatedAt: createdAt,
  });
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  notifStore.setState({ notifs: [] });
});
afterAll(() => backEnd.dispose());

const campaign = () =>
  createCampaign({ name: "Rentrée", channel: "EMAIL", segment: "all", subject: "Un café", message: "À bientôt" }, 0);

/** The write is done, and from then on nothing is heard of the server. */
async function unanswered(write: () => Promise<unknown>): Promise<unknown> {
  let isCut = false;
  backEnd.faults.dropAnswer = ({ method }) => (isCut ||= method === "POST");
  const error = await write().then(
    () => expect.unreachable(),
    (failure: unknown) => failure,
  );

  backEnd.faults.dropAnswer = () => false;
  return error;
}

it.each<[string, () => Promise<unknown>, () => Promise<unknown[]>]>([
  ["a campaign", campaign, async () => mails],
  ["points", () => adjustLoyaltyPoints(client, "lea", 50, "Attente", 30), () => listLoyaltyTransactions(client, "lea")],
  [
    "a customer",
    () => createCustomer(client, { name: "Tom", phone: "06 39 98 02 02", consentGiven: false }),
    () => searchCustomers(client, "Tom"),
  ],
  [
    "a group",
    () =>
      createCustomerGroup(client, {
        name: "Voisins",
        discountPercent: 10,
        scope: "ALL",
        categoryIds: [],
        productIds: [],
        stackable: true,
        active: true,
      }),
    () => listCustomerGroups(client),
  ],
  ["a kiosk profile", () => createKioskProfile({ ...DEFAULT_KIOSK_PROFILE }, 0), fetchKioskProfiles],
])("finds %s at a plain server when somebody presses again after a lost answer", async (_name, write, made) => {
  await unanswered(write);
  expect(await write()).toBeTruthy();
  expect(await made()).toHaveLength(1);
  expect(backEnd.missed).toEqual([]);
});

it("says of a customer who was there before that they exist, at a plain server too", async () => {
  const lou = { name: "Lou", phone: "06 39 98 02 09", consentGiven: false };
  await createCustomer(client, lou);
  await expect(createCustomer(client, { ...lou, addressLine1: "4 rue Neuve" })).rejects.toMatchObject({
    response: { status: 409 },
  });
});

it.each([
  ["tom@bistro.test", "Employé créé"],
  ["ana@bistro.test", "Enregistrement impossible"],
])("takes a member whose answer was lost for made only when they are new in the list: %s", async (email, said) => {
  render(<EmployeeSidePanel onClose={vi.fn()} onSaved={vi.fn()} />);
  for (const [label, value] of Object.entries({ Prénom: "Tom", Email: email, "Mot de passe": "un mot de passe" }))
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  backEnd.faults.dropAnswer = ({ method }) => method === "POST";
  fireEvent.click(screen.getByRole("button", { name: "Créer le caissier" }));
  await vi.waitFor(() => expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([said]));
});

it("gives points that did not arrive, though the same were given before", async () => {
  const give = () => adjustLoyaltyPoints(client, "lea", 7, "Anniversaire", 0);
  await give();
  isNextWriteLost = true;
  await expect(give()).rejects.toThrow();
  await give();
  expect((await listLoyaltyTransactions(client, "lea")).filter(({ points }) => points === 7)).toHaveLength(2);
});

it("promises nothing of a campaign that is not listed, and sends it again once somebody has looked", async () => {
  mails.length = 0;
  isNextWriteLost = true;
  for (let press = 0; press < 2; press += 1)
    expect(await campaign().catch(campaignFailureText)).toContain("peut-être partie");
  expect(mails).toEqual([]);
  notifStore.getState().notifs[0]?.action?.run();
  await campaign();
  expect(mails).toEqual(["lea@example.com"]);
});

it("says that it does not know what became of an action of the assistant, and shows a promo code in the server's own form", async () => {
  const error = await unanswered(() =>
    executeProposedAction({ type: "CREATE_CATEGORY", label: "", payload: { name: "Soupes" } }, "key"),
  );

  expect(actionErrorMessage(error)).toContain("vérifiez le résultat");
  expect((await getClient().get<{ categories: unknown[] }>("/api/admin/categories")).data.categories).toHaveLength(1);
  expect(describeAction({ type: "CREATE_PROMO_CODE", label: "", payload: { code: "ETE", percent: 10 } })).toBe(
    "code : ETE · percent : 10",
  );
});
