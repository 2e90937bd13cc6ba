import { cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { CustomerModal } from "@/payments/customer/CustomerModal";
import { UnsavedChangesDialog } from "@/ui/unsaved";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { CartStore } from "../cart/CartStore";
import { DeliveryAddressDialog } from "../delivery/DeliveryAddressDialog";
import { deliveryDraftStore } from "../delivery/deliveryDraftStore";
import { CheckoutDialogs } from "./CheckoutDialogs";
import { checkoutStore, closeCheckoutDialogs } from "./checkoutStore";
import { handlePaymentChoice, splitFromItem } from "./handlePaymentChoice";

let backEnd: BackEnd;
/** Holds the answers to new customers back until the test lets them go. */
let hold: Promise<void> | undefined;
let isDelivered = false;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onSend", async ({ method, url }) => {
        if (method === "POST" && url.endsWith("/customers")) await hold;
      });
    },
  });
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  const user = {
    id: "claire",
    email: account.email,
    name: "Claire",
    role: "ADMIN",
    restaurantId: COMPTOIR.id,
  } as const;

  authStore.getState().setAuth(sessions.open(COMPTOIR.id, account), user, "");
});
afterAll(() => backEnd.dispose());
afterEach(() => {
  cleanup();
  hold = undefined;
  isDelivered = false;
  closeCheckoutDialogs();
  deliveryDraftStore.getState().reset();
  CartStore.getState().clear();
});

const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole("button", { name }));
const said = () => notifStore.getState().notifs.map(({ message }) => message);
const customer = () => CartStore.getState().customer;
const created = (name: string) =>
  kinds(backEnd.context.store)
    .customers.list(COMPTOIR.id)
    .filter((one) => one.name === name).length;

async function typeCustomer(name: string, dialog = <CheckoutDialogs />) {
  CartStore.getState().addCustomItem("Plat du jour", 14);
  checkoutStore.setState({ dialog: "payment" });
  render(
    <>
      {dialog}
      <UnsavedChangesDialog />
    </>,
  );
  if (screen.queryByRole("button", { name: "Attribuer a un client (optionnel)" }))
    await press("Attribuer a un client (optionnel)");
  await press("Nouveau client");
  await userEvent.type(await screen.findByLabelText("Nom *"), name);
}

const delivery = (
  <DeliveryAddressDialog
    onConfirm={() => {
      isDelivered = true;
    }}
    onCancel={() => undefined}
  />
);
const isPaying = () => checkoutStore.getState().dialog === "cash-calculator";

it.each([
  { door: "a way to pay", name: "Ada Roy", dialog: undefined, goOn: () => press(/^Espèces/), hasGoneOn: isPaying },
  {
    door: "its key",
    name: "Eva Roy",
    dialog: undefined,
    goOn: async () => void handlePaymentChoice("CASH"),
    hasGoneOn: isPaying,
  },
  {
    door: "a payment later",
    name: "Ida Roy",
    dialog: undefined,
    goOn: () => press(/^Payer plus tard/),
    hasGoneOn: () => screen.queryByText("Raison (facultatif)") !== null,
  },
  {
    door: "the delivery address",
    name: "Una Roy",
    dialog: delivery,
    goOn: async () => {
      await userEvent.type(screen.getByLabelText("Adresse (numero et rue)"), "4 rue Neuve");
      await press("Valider");
    },
    hasGoneOn: () => isDelivered,
  },
])(
  "does not lose a customer who is typed and not created yet over $door",
  async ({ name, dialog, goOn, hasGoneOn }) => {
    await typeCustomer(name, dialog);
    await goOn();
    await screen.findByText(/^Ce client n'est pas encore créé/);
    expect(hasGoneOn()).toBe(false);
    await press("Enregistrer et continuer");
    await waitFor(() => expect(hasGoneOn()).toBe(true));
    expect([customer()?.name, created(name)]).toEqual([name, 1]);
  },
);

it("goes on without the customer when that is wanted", async () => {
  await typeCustomer("Noé Roy");
  await press(/^Espèces/);
  await press("Quitter sans enregistrer");
  await waitFor(() => expect(isPaying()).toBe(true));
  expect([customer(), created("Noé Roy")]).toEqual([null, 0]);
});

it.each([
  { over: "the payment", label: "Encaisser", dialog: undefined },
  { over: "the delivery", label: "Livraison", dialog: delivery },
  {
    over: "the customer",
    label: "Rechercher ou créer un client",
    dialog: <CustomerModal customer={null} onChange={() => undefined} onClose={() => void (isDelivered = true)} />,
  },
])("asks before a tap beside the dialog of $over drops what was typed", async ({ label, dialog }) => {
  await typeCustomer("Zoé Roy", dialog);
  await userEvent.click(screen.getByRole("dialog", { name: label }).parentElement as HTMLElement);
  const question = within(await screen.findByRole("alertdialog", { name: "Modifications non enregistrees" }));
  await userEvent.click(question.getByRole("button", { name: "Annuler" }));
  expect(screen.getByLabelText<HTMLInputElement>("Nom *").value).toBe("Zoé Roy");
});

describe("on a slow line", () => {
  let answer = () => {};
  beforeEach(() => {
    hold = new Promise((resolve) => {
      answer = resolve;
    });
  });

  it.each([
    { name: "Léo Roy", presses: ["Enregistrer et continuer"] },
    { name: "Luc Roy", presses: [] },
    // Nothing seems to happen: they press again.
    { name: "Lou Roy", presses: ["Enregistrer et continuer", /^Espèces/] },
  ])("makes one customer of whoever is in a hurry, and goes on with them: $name", async ({ name, presses }) => {
    await typeCustomer(name);
    await press("Creer le client");
    await press(/^Espèces/);
    for (const next of presses) await press(next);
    await screen.findByText("Creation…");
    answer();
    await waitFor(() => expect(isPaying()).toBe(true));
    expect([customer()?.name, created(name), screen.queryByRole("alertdialog")]).toEqual([name, 1, null]);
  });

  it("takes no payment that was cancelled before the customer was there", async () => {
    await typeCustomer("Max Roy");
    await press(/^Espèces/);
    await press("Enregistrer et continuer");
    await press("Annuler");
    answer();
    await waitFor(() => expect(said()).toContain("Client Max Roy cree"));
    await new Promise((resolve) => void setTimeout(resolve, 50));
    expect(checkoutStore.getState().dialog).toBeNull();
  });
});

it("drops a customer who is not wanted for good, also where the address is still missing", async () => {
  await typeCustomer("Rémi Roy", delivery);
  await press("Valider");
  await press("Quitter sans enregistrer");
  await userEvent.type(screen.getByPlaceholderText("Numéro et rue, ville"), "4 rue Neuve");
  await press("Valider");
  await waitFor(() => expect(isDelivered).toBe(true));
});

it("forgets the dish that a shared bill was to begin with when the question is answered with no", async () => {
  await typeCustomer("Guy Roy");
  void splitFromItem(CartStore.getState().items[0]?.cartId ?? "");
  const question = within(await screen.findByRole("alertdialog"));
  await userEvent.click(question.getByRole("button", { name: "Annuler" }));
  void handlePaymentChoice("MIXED");
  await press("Quitter sans enregistrer");
  await waitFor(() => expect(checkoutStore.getState()).toMatchObject({ dialog: "split-payment", splitFromId: null }));
});
