import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { formulasStore } from "@/pricing/formulasStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { CartStore } from "../cart/CartStore";
import { sellableProduct } from "../catalog/cartPrices";
import { catalogStore } from "../catalog/catalogStore";
import { CheckoutDialogs } from "./CheckoutDialogs";
import { closeCheckoutDialogs } from "./checkoutStore";
import { openPayment } from "./paymentGuard";

/** A plain server sells at its prices of the moment at which it hears of an order. */

const MINUTE = 60_000;
/** A Tuesday, 18:50 in Paris. Happy hour ends at 19:00. */
const START = Date.parse("2026-03-03T17:50:00Z");

let backEnd: BackEnd;
let day = 0;
const orders = () => kinds(backEnd.context.store).orders.list(COMPTOIR.id);
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));

const ring = (id: string) => {
  const { name, price, effectivePrice } = sellableProduct(
    catalogStore.getState().menuItemById.get(id) ?? expect.fail(),
  );

  CartStore.getState().addItem({ menuItemId: id, name, price: effectivePrice ?? price });
};

/** What the register does whenever a minute begins. */
const minutesPass = async (minutes: number) => {
  vi.setSystemTime(Date.now() + minutes * MINUTE);
  await act(async () => {
    CartStore.setState({});
    await catalogStore.getState().loadMenu({ silent: true });
  });
};

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  backEnd = await openPageOnBackEnd();
  await signIn(COMPTOIR.members[0]?.email, demoPassword());
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
});
beforeEach(async () => {
  // The back end's clock never goes back: each case has a day of its own.
  vi.setSystemTime(START + day++ * 24 * 60 * MINUTE);
  notifStore.setState({ notifs: [] });
  for (const { id } of orders()) kinds(backEnd.context.store).orders.remove(COMPTOIR.id, id);
  const { formulas } = kinds(backEnd.context.store);
  const deal = formulas.get(COMPTOIR.id, "crepes-cafe");
  formulas.put(COMPTOIR.id, { ...deal, availableFrom: "12:00", availableTo: "19:00", percent: 50 });
  await Promise.all([catalogStore.getState().loadMenu({ silent: true }), formulasStore.getState().load()]);
});
afterEach(() => {
  cleanup();
  closeCheckoutDialogs();
  CartStore.getState().clear();
});
afterAll(async () => {
  vi.useRealTimers();
  await backEnd.dispose();
});

it.each([
  ["happy hour", ["blonde"], /3,00/, 4],
  ["a deal", ["crepes", "expresso"], /8,60/, 9.7],
])("says the new sum before the cash is taken, when %s ends while it is counted", async (_what, ids, told, total) => {
  ids.forEach(ring);
  render(<CheckoutDialogs />);
  act(() => void openPayment());
  await press(/^Espèces/);
  await screen.findByText("Total a encaisser");
  expect(screen.getAllByText(told).length).toBeGreaterThan(0);
  await minutesPass(11);
  await press("Valider le paiement espèces");
  expect([toasts(), orders()]).toEqual([[expect.stringMatching(/^Le total est maintenant de/)], []]);
  await press("Valider le paiement espèces");
  await waitFor(() => expect(toasts()).toContainEqual(expect.stringMatching(/^Commande encaissee/)), {
    timeout: 10_000,
  });
  expect(orders()).toMatchObject([{ total, paymentStatus: "SUCCEEDED" }]);
});
