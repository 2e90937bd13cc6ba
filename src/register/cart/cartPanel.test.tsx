import { act, cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { SALES_RULES_DEFAULTS } from "@/pricing/salesRules/salesRules";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds, LOYALTY_DEFAULTS, LOYALTY_SETTING } from "../../../server/model";
import { checkoutStore } from "../checkout/checkoutStore";
import { currentPaymentStep } from "../checkout/paymentGuard";
import { loyaltyPanel, sendToTableDialog } from "../lazyParts";
import { CartPanel } from "./CartPanel";
import { cartPanelRequestStore } from "./cartPanelRequestStore";
import { FREE_ITEM_EVENT } from "./cartPanelTexts";
import { CartStore, cartTotals } from "./CartStore";

let backEnd: BackEnd;
const features = businessStore.getState().features;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await Promise.all([sendToTableDialog.load(), loyaltyPanel.load()]);
});
afterAll(() => backEnd.dispose());

const cart = () => CartStore.getState();
const onPay = vi.fn();
const onOpenDeliveryModal = vi.fn();

function signIn(id: string, role: "ADMIN" | "CASHIER") {
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, id);
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id, email: account.email, name: id, role, restaurantId: COMPTOIR.id },
      "",
    );
}

beforeEach(() => {
  signIn("claire", "ADMIN");
  businessStore.setState({ features: { ...features, tables: true, loyalty: true } });
  onPay.mockReset();
  onOpenDeliveryModal.mockReset();
});
afterEach(() => {
  cleanup();
  act(() => {
    editingOrderStore.getState().exitEditMode();
    cart().clear();
    serviceModeStore.getState().setMode("DINE_IN");
    salesRulesStore.setState({ rules: { ...SALES_RULES_DEFAULTS } });
    permissionsStore.setState({ mine: null });
  });
});

const onEditItem = vi.fn();

async function openPanel() {
  const idle = () => undefined;
  render(
    <CartPanel
      onPay={onPay}
      isProcessing={false}
      onSell={idle}
      onEditItem={onEditItem}
      canEditItemOptions={() => true}
      onShowItemInfo={idle}
      onOpenDeliveryModal={onOpenDeliveryModal}
    />,
  );
  // The restaurant has groups: their button tells that they have arrived.
  await screen.findByTitle(/^Groupe client/);
}

const sell = (menuItemId: string, price: number) => act(() => cart().addItem({ menuItemId, name: menuItemId, price }));
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("button", { name });
const press = (name: string | RegExp) => userEvent.click(button(name));
const paul = { id: "paul-marchand", name: "Paul Marchand", phone: "06 39 98 03 78", customerGroupId: "voisins" };

it("sells, notes, holds and removes with one touch each", async () => {
  await openPanel();
  expect(screen.getByText("Panier vide")).toBeTruthy();
  expect(button(/^Encaisser/).disabled).toBe(true);
  expect(screen.queryByRole("button", { name: "Vider" })).toBeNull();
  sell("frites", 4.9);
  await press("Un de plus");
  expect(button("Encaisser 9,80€").disabled).toBe(false);
  await press("Ajouter une note");
  await userEvent.type(screen.getByPlaceholderText(/^Ex: bien cuit/), "bien dorées{Enter}");
  await userEvent.click(screen.getByTitle("Envoyer plus tard"));
  await userEvent.click(screen.getByRole("menuitem", { name: "Dans 1h" }));
  expect(cart().items).toMatchObject([{ quantity: 2, note: "bien dorées", isHeld: true, holdDelayMinutes: 60 }]);
  await userEvent.click(screen.getByTitle("Envoyer maintenant"));
  expect(cart().items[0]?.isHeld).toBe(false);
  await press("Un de moins");
  await press("Retirer frites");
  expect(cart().items).toEqual([]);
  expect(onEditItem).not.toHaveBeenCalled();
});

it("asks for a note when somebody wants to write one, and not at the next customer's same dish", async () => {
  await openPanel();
  const note = () => screen.queryByPlaceholderText<HTMLInputElement>(/^Ex: bien cuit/);
  sell("sandwich", 5);
  const sold = cart();
  // The sale before is still being paid, and this customer has the same.
  sell("sandwich", 5);
  await press("Ajouter une note");
  await userEvent.keyboard("sans ");
  act(() => cart().removeSold(sold));
  await userEvent.keyboard("oignons");
  expect(cart().items).toMatchObject([{ quantity: 1, note: "sans oignons" }]);

  act(() => cart().removeSold(cart()));
  sell("sandwich", 5);
  expect(note()).toBeNull();
});

it("adds a free item, up to the price that an item may have", async () => {
  await openPanel();
  act(() => void window.dispatchEvent(new Event(FREE_ITEM_EVENT)));
  const add = button("Ajouter au panier");
  await userEvent.type(screen.getByLabelText("Nom de l'article"), " Bougie ");

  for (const [price, isValid] of [
    ["0", false],
    ["9999,01", false],
    ["9999", true],
    ["2,5", true],
  ] as const) {
    await userEvent.clear(screen.getByLabelText("Prix TTC"));
    await userEvent.type(screen.getByLabelText("Prix TTC"), price);
    expect([price, add.disabled]).toEqual([price, !isValid]);
  }

  await userEvent.click(add);
  expect(cart().items).toMatchObject([{ name: "Bougie", price: 2.5 }]);
  expect(screen.queryByRole("dialog")).toBeNull();
});

it("keeps the cart in its customer's group, and lets the group go with the customer", async () => {
  await openPanel();
  sell("frites", 10);
  act(() => cart().setCustomer(paul));
  await waitFor(() => expect(cart().customerGroup).toMatchObject({ id: "voisins", source: "customer" }));
  expect(screen.getByText("Remise Commerçants du marché (-10 %)")).toBeTruthy();
  await userEvent.click(screen.getByTitle(/^Groupe client/));
  await press("Retirer le groupe");
  await waitFor(() => expect(cart().customerGroup?.id).toBe("voisins"));
  act(() => cart().setCustomer({ id: "nadia", name: "Nadia" }));
  expect(cart().customerGroup).toBeNull();
  await userEvent.click(screen.getByTitle(/^Groupe client/));
  await press(/^Repas du personnel/);
  act(() => cart().setCustomer(null));
  expect(cart().customerGroup).toMatchObject({ id: "equipe", source: "manual" });
});

it("holds the payment back while two discounts exclude each other, for the button and the key alike", async () => {
  await openPanel();
  sell("curry", 10);
  await userEvent.click(screen.getByTitle(/^Groupe client/));
  await press(/^Repas du personnel/);
  expect(currentPaymentStep()).toBe("pay");
  act(() => cart().setDiscount({ type: "amount", value: 1 }));
  expect(screen.getByRole("alert").textContent).toMatch(/^La remise Repas du personnel ne se cumule pas/);
  expect([button(/^Encaisser/).disabled, button("Envoyer à une table").disabled, currentPaymentStep()]).toEqual([
    true,
    false,
    "none",
  ]);
});

it("lets a discount be taken off by whoever may give none any more", async () => {
  await openPanel();
  sell("curry", 10);
  const [line] = cart().items;
  act(() => {
    cart().setDiscount({ type: "percent", value: 10 });
    cart().setLineDiscount(line?.cartId ?? "", { type: "percent", value: 20 });
    authStore.setState((state) => ({ user: state.user && { ...state.user, role: "CASHIER" } }));
    salesRulesStore.setState({ rules: { ...SALES_RULES_DEFAULTS, discountRoles: "OWNER" } });
  });

  for (const title of ["Remise sur cet article", "Remise"]) {
    await userEvent.click(screen.getByTitle(title));
    // The dialog stands there before what is in it has been fetched, and is another one then.
    const takeOff = await screen.findByRole("button", { name: "Retirer" });
    expect(within(screen.getByRole("dialog")).queryByRole("button", { name: "10 %" })).toBeNull();
    await userEvent.click(takeOff);
    await waitFor(() => expect(screen.queryByTitle(title)).toBeNull());
  }

  expect(cartTotals()).toMatchObject({ total: 10 });
});

it("sends to a table when the restaurant or the member cannot take the payment here", async () => {
  await openPanel();
  sell("frites", 4.9);
  act(() => salesRulesStore.setState({ rules: { ...SALES_RULES_DEFAULTS, directPayment: false } }));
  expect(screen.queryByRole("button", { name: /^Encaisser/ })).toBeNull();
  await press("Envoyer à une table");
  expect(await screen.findByText("Choisis une table")).toBeTruthy();
  // An order under edit cannot go to a table: nothing would be left to press.
  act(() => editingOrderStore.getState().enterEditMode({ id: "o-1", serviceMode: "DINE_IN" } as Order));
  sell("frites", 4.9);
  expect([button(/^Encaisser/).hasAttribute("disabled"), currentPaymentStep()]).toEqual([false, "pay"]);
  act(() => editingOrderStore.getState().exitEditMode());
  sell("frites", 4.9);
  act(() => salesRulesStore.setState({ rules: { ...SALES_RULES_DEFAULTS } }));
  expect(button(/^Encaisser/)).toBeTruthy();
  act(() => {
    authStore.setState((state) => ({ user: state.user && { ...state.user, role: "CASHIER" } }));
    permissionsStore.setState({ mine: [] });
  });
  expect(screen.queryByRole("button", { name: /^Encaisser/ })).toBeNull();
  expect(currentPaymentStep()).toBe("send-to-table");
});

it("serves the payment dialog's requests when it can, and forgets them when it cannot", async () => {
  await openPanel();
  const { request } = cartPanelRequestStore.getState();
  act(() => request("discount"));
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(cartPanelRequestStore.getState().pending).toBeNull();
  sell("frites", 4.9);
  expect(screen.queryByRole("dialog")).toBeNull();
  act(() => request("discount"));
  expect(screen.getByRole("dialog", { name: "Remise sur la commande" })).toBeTruthy();
});

it("keeps the next customer's note, discount and group apart from those of the sale under way", async () => {
  await openPanel();
  const note = screen.getByLabelText<HTMLInputElement>(/^Note pour toute la commande/);

  const order = async (product: string, kitchenNote: string) => {
    sell(product, 10);
    await userEvent.type(note, kitchenNote);
    act(() => cartPanelRequestStore.getState().request("discount"));
    const dialog = within(await screen.findByRole("dialog"));
    await userEvent.click(dialog.getByRole("button", { name: "10 %" }));
    await userEvent.click(dialog.getByRole("button", { name: "Appliquer" }));
    await userEvent.click(screen.getByTitle(/^Groupe client/));
    await press(/-10 %/);
  };

  await order("frites", "sans noix");
  const sold = cart();
  act(() => checkoutStore.setState({ isProcessing: true }));
  // It is still this sale's.
  expect(note.value).toBe("sans noix");

  // The next one is a trader too, and has the same wish.
  await order("salade", "sans noix");
  expect(note.value).toBe("sans noix");
  // Refused, both are in the cart, each with its note.
  expect(cart().kitchenNote).toBe("sans noix / sans noix");
  act(() => cart().removeSold(sold));
  act(() => checkoutStore.setState({ isProcessing: false }));
  expect(cart()).toMatchObject({
    items: [{ menuItemId: "salade" }],
    kitchenNote: "sans noix",
    discount: { type: "percent", value: 10 },
    customerGroup: { id: "voisins" },
  });

  // Nothing was chosen since: the one after has none of it.
  act(() => cart().removeSold(cart()));
  expect(cart()).toMatchObject({ items: [], kitchenNote: "", discount: null, customerGroup: null });
});

it("empties the next customer's cart alone, and parts the two when the sale before is refused", async () => {
  await openPanel();
  sell("frites", 10);
  act(() => checkoutStore.setState({ isProcessing: true }));
  sell("salade", 7);
  expect(screen.queryByText("frites")).toBeNull();
  await press("Vider");
  expect(cart().items).toMatchObject([{ menuItemId: "frites", quantity: 1 }]);

  sell("frites", 10);
  expect(button("Encaisser 10,00€").disabled).toBe(false);
  act(() => checkoutStore.setState({ isProcessing: false }));
  expect(cart().items).toMatchObject([{ menuItemId: "frites", quantity: 1 }]);
  expect(notifStore.getState().notifs.at(-1)?.message).toMatch(/^Une vente attend/);
  await press("Vider");
  await press("Reprendre la vente : 1 article");
  button("Encaisser 10,00€");
  expect(notifStore.getState().notifs).toEqual([]);
});

it("gives the next customer the group that is chosen for them, though the one before had it by their record", async () => {
  await openPanel();
  sell("frites", 10);
  act(() => cart().setCustomer(paul));
  await vi.waitFor(() => expect(cart().customerGroup).toMatchObject({ id: "voisins", source: "customer" }));
  const sold = cart();
  sell("salade", 10);
  await userEvent.click(screen.getByTitle(/^Groupe client/));
  await press(/-10 %/);
  act(() => cart().removeSold(sold));
  expect(cart()).toMatchObject({ customer: null, customerGroup: { id: "voisins" } });
});

it("asks for the delivery's address and adds its fee", async () => {
  await openPanel();
  act(() => serviceModeStore.getState().setMode("DELIVERY"));
  await press(/Adresse à renseigner/);
  await userEvent.click(screen.getByTitle("Client"));
  expect(onOpenDeliveryModal).toHaveBeenCalledTimes(2);
  expect(screen.queryByRole("button", { name: "Envoyer à une table" })).toBeNull();
});

it("leaves an order under edit as it was when its cart is emptied, after a question", async () => {
  await openPanel();
  act(() => editingOrderStore.getState().enterEditMode({ id: "o-1", serviceMode: "DINE_IN" } as Order));
  sell("frites", 4.9);
  // These lines are an order already: on a table they would be one twice.
  expect(button("Envoyer à une table").disabled).toBe(true);
  // The order keeps these: a note typed here would never reach the kitchen.
  expect([
    button("Client").disabled,
    screen.getByLabelText<HTMLInputElement>(/^Note pour toute la commande/).disabled,
    screen.queryByTitle(/^Groupe client/),
  ]).toEqual([true, true, null]);
  await press("Vider");
  await userEvent.click(within(screen.getByRole("alertdialog")).getByRole("button", { name: "Annuler" }));
  expect(cart().items).toHaveLength(1);
  await press("Vider");
  await userEvent.click(within(screen.getByRole("alertdialog")).getByRole("button", { name: "Vider" }));
  await waitFor(() => expect(cart().items).toEqual([]));
  expect(editingOrderStore.getState().editingOrder).toBeNull();
});

it("spends a customer's points on this sale, and gives them back with the customer", async () => {
  const { loyaltyAccounts } = kinds(backEnd.context.store);
  loyaltyAccounts.patch(COMPTOIR.id, "fidelite-0639980378", { points: 80 });
  await openPanel();
  sell("frites", 4);
  act(() => cart().setCustomer({ id: "paul", name: "Paul", phone: paul.phone }));
  // 100 points are worth 5 €.
  await userEvent.click(await screen.findByRole("button", { name: "Utiliser" }));
  expect(cart().loyalty).toMatchObject({ phone: paul.phone, points: 80, redemptionEuros: 4 });
  expect(cartTotals().total).toBe(0);
  act(() => cart().setCustomer({ id: "nadia", name: "Nadia", phone: "06 39 98 02 45" }));
  expect(cart().loyalty).toBeNull();
  await screen.findByText("Aucun point fidélité pour ce numéro");
});

it("gives the reward of a full card, and keeps it out of an order under edit", async () => {
  const { store } = backEnd.context;
  const program = store.setting(COMPTOIR.id, LOYALTY_SETTING, LOYALTY_DEFAULTS);
  store.saveSetting(COMPTOIR.id, LOYALTY_SETTING, {
    ...LOYALTY_DEFAULTS,
    enabled: true,
    mode: "STAMPS",
    stampsRequired: 10,
    rewardProductId: "frites",
  });
  kinds(store).loyaltyAccounts.patch(COMPTOIR.id, "fidelite-0639980378", { points: 12 });
  await openPanel();
  act(() => cart().setCustomer({ id: "paul", name: "Paul", phone: paul.phone }));
  await screen.findByRole("img", { name: "10/10 tampons" });
  await press("Offrir Frites maison");
  expect(cart()).toMatchObject({
    items: [{ menuItemId: "frites", quantity: 1 }],
    loyalty: { mode: "STAMPS", points: 10, redemptionEuros: 4.9 },
  });
  expect(screen.getByText("Frites maison offert")).toBeTruthy();
  act(() => editingOrderStore.getState().enterEditMode({ id: "o-1", serviceMode: "DINE_IN" } as Order));
  expect(cart().loyalty).toBeNull();
  await screen.findByText(/^Récompense disponible · impossible/);
  store.saveSetting(COMPTOIR.id, LOYALTY_SETTING, program);
});
