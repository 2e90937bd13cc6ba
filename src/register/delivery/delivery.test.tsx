import { act, cleanup, render, renderHook, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder, fullEditOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { deliveryDraftStore } from "@/register/delivery/deliveryDraftStore";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { serviceModeStore } from "@/register/serviceModeStore";
import { COMPTOIR } from "../../../server/demo/signIn";
import { kinds } from "../../../server/model";
import { CartStore } from "../cart/CartStore";
import { putSale, wholeSale } from "../cart/wholeSale";
import { checkoutStore } from "../checkout/checkoutStore";
import { DeliveryAddressDialog } from "./DeliveryAddressDialog";
import { shouldOfferAddressSave } from "./deliveryDraft";
import { deliveryZoneStore, feeFound, isFeeSought } from "./deliveryZoneStore";
import { useDeliveryAddress } from "./useDeliveryAddress";

let backEnd: BackEnd;
/** Holds answers back until the test lets them go. */
let hold: ((url: string) => Promise<void> | undefined) | undefined;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onSend", async (request) => hold?.(request.url));
    },
  });
  const { sessions } = backEnd.context;
  const account = sessions.accounts.get(COMPTOIR.id, "claire");
  authStore
    .getState()
    .setAuth(
      sessions.open(COMPTOIR.id, account),
      { id: "claire", email: account.email, name: "Claire", role: "ADMIN", restaurantId: COMPTOIR.id },
      "",
    );
});
afterAll(() => backEnd.dispose());
beforeEach(() => serviceModeStore.getState().setMode("DELIVERY"));
afterEach(() => {
  cleanup();
  hold = undefined;
  backEnd.faults.dropAnswer = () => false;
  vi.restoreAllMocks();
  deliveryDraftStore.getState().reset();
  CartStore.getState().clear();
});

const draft = () => deliveryDraftStore.getState().draft;
const setAddress = (address: string) => deliveryDraftStore.getState().setField("address", address);
const isMatched = (zoneId: string) =>
  waitFor(() => expect([deliveryZoneStore.getState().status, draft().zoneId]).toEqual(["matched", zoneId]));

it("drops the old zone with the old address, and finds the new one", async () => {
  setAddress("12 rue Mercière");
  await isMatched("centre");
  expect(draft().zoneFee).toBe(3.5);
  setAddress("12 cours Vitton");
  expect(draft()).toMatchObject({ zoneId: null, zoneFee: 0 });
  expect(deliveryZoneStore.getState().status).toBe("searching");
  await isMatched("rive-gauche");
  setAddress("5 rue Saint-Jean");
  await waitFor(() => expect(deliveryZoneStore.getState().status).toBe("no-match"));
  setAddress("5 ru");
  expect(deliveryZoneStore.getState().status).toBe("idle");
});

it("goes by the street, the postal code and the town, whichever of them changes", async () => {
  const { setField, prefillFromCustomer } = deliveryDraftStore.getState();
  const isOutside = () => waitFor(() => expect(deliveryZoneStore.getState().status).toBe("no-match"));
  // Nobody knows this street, but where it is.
  prefillFromCustomer({ addressLine1: "4 impasse des Lilas", postalCode: "69003", city: "Lyon" });
  await isMatched("rive-gauche");
  setField("postalCode", "69002");
  expect(draft()).toMatchObject({ zoneId: null, zoneFee: 0 });
  await isMatched("centre");
  setField("postalCode", "");
  setAddress("12 rue Victor Hugo");
  await isMatched("centre");
  setField("city", "Villeurbanne");
  await isOutside();
  setAddress("12 rue Victor Hugo, 69002 Lyon");
  setField("city", "Lyon");
  await isMatched("centre");
});

it("has the fee before the payment is opened, however slow the server is", async () => {
  setAddress("12 rue Mercière");
  hold = () => new Promise((resolve) => setTimeout(resolve, 300));
  expect([isFeeSought(), draft().zoneFee]).toEqual([true, 0]);
  await feeFound();
  expect([isFeeSought(), draft().zoneFee]).toEqual([false, 3.5]);
});

it("never gives a customer the zone that was asked for the one before", async () => {
  let release: () => void = () => undefined;
  const asked = new Promise<void>((resolve) => {
    hold = (url) => {
      if (!url.includes("Merci")) return undefined;
      resolve();

      return new Promise((done) => {
        release = done;
      });
    };
  });

  setAddress("12 rue Mercière");
  await asked;
  deliveryDraftStore.getState().reset();
  release();
  // Long enough for the answer to arrive.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(draft()).toMatchObject({ address: "", zoneId: null, zoneFee: 0 });
  expect(deliveryZoneStore.getState().status).toBe("idle");
});

it("finds the fee of an order opened again, whose zone holds until then", async () => {
  setAddress("12 rue Mercière");
  await isMatched("centre");
  deliveryDraftStore.getState().loadFromOrderAddress({ zoneId: "centre", address: "12 rue Mercière" });
  expect(draft()).toMatchObject({ zoneId: "centre", zoneFee: 0 });
  await waitFor(() => expect(draft().zoneFee).toBe(3.5));
});

it("keeps nobody waiting for the fee of a sale that comes back, nor says that it is not known", async () => {
  setAddress("12 rue Mercière");
  await isMatched("centre");
  backEnd.faults.dropAnswer = ({ url }) => url.includes("delivery-zones");
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const before = wholeSale();
  deliveryDraftStore.getState().reset();
  const said: string[] = [];
  const stop = deliveryZoneStore.subscribe(({ status }) => said.push(status));
  putSale(before);
  // As it comes back, as it is looked up, and as that fails.
  await waitFor(() => expect(said).toHaveLength(3), { timeout: 3000 });
  stop();
  expect([said, draft().zoneFee]).toEqual([["idle", "idle", "idle"], 3.5]);
});

it("keeps the zone and fee of an order under edit for as long as its address stays", async () => {
  const { deliveryZones, orders } = kinds(backEnd.context.store);
  const zone = deliveryZones.get(COMPTOIR.id, "centre");
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "the", quantity: 1 }],
    serviceMode: "DELIVERY",
    deliveryZoneId: "centre",
    deliveryAddress: "12 rue Mercière",
  });

  // Since then the zone costs more, and no longer has the street.
  deliveryZones.put(COMPTOIR.id, { ...zone, fee: 9, postalCodes: [] });
  editingOrderStore.getState().enterEditMode(order);
  await new Promise((resolve) => setTimeout(resolve, 900));
  expect(draft()).toMatchObject({ zoneId: "centre", zoneFee: 3.5 });
  await fullEditOrder(order, {
    restaurantId: COMPTOIR.id,
    items: [{ menuItemId: "the", quantity: 2 }],
    serviceMode: "DELIVERY",
    deliveryZoneId: draft().zoneId ?? "",
    deliveryAddress: draft().address,
  });
  expect(orders.get(COMPTOIR.id, order.id)).toMatchObject({ deliveryZoneId: "centre", deliveryFee: 3.5 });

  setAddress("12 cours Vitton");
  await isMatched("rive-gauche");
  setAddress("12 rue Mercière");
  expect(draft()).toMatchObject({ zoneId: "centre", zoneFee: 3.5 });
  editingOrderStore.getState().exitEditMode();
  deliveryZones.put(COMPTOIR.id, zone);
});

it("says that the fee is not known, and asks again on demand", async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  backEnd.faults.dropAnswer = ({ url }) => url.includes("delivery-zones");
  render(<DeliveryAddressDialog onConfirm={() => undefined} onCancel={() => undefined} />);
  act(() => setAddress("12 rue Mercière"));
  await screen.findByText("Le frais de livraison n'a pas pu être calculé.", {});
  expect(screen.queryByText(/aucune zone/)).toBeNull();
  backEnd.faults.dropAnswer = () => false;
  await userEvent.click(screen.getByRole("button", { name: "Réessayer" }));
  await screen.findByText("Presqu'île · frais de livraison 3,50 €");
});

it("takes an address from the suggestions, insists on one, and keeps it on the customer's record", async () => {
  const customers = kinds(backEnd.context.store).customers;
  CartStore.getState().setCustomer({ id: "yuki-tanaka", name: "Yuki Tanaka" });
  const onConfirm = vi.fn();
  render(<DeliveryAddressDialog onConfirm={onConfirm} onCancel={() => undefined} />);
  await userEvent.click(screen.getByRole("button", { name: "Valider" }));
  expect(screen.getByText("L'adresse de livraison est requise")).toBeTruthy();
  expect(onConfirm).not.toHaveBeenCalled();

  act(() => deliveryDraftStore.getState().setField("postalCode", "75001"));
  await userEvent.type(screen.getByLabelText("Adresse"), "9 quai jul");
  await userEvent.click(await screen.findByRole("button", { name: "9 Quai Jules Courmont, 69002 Lyon" }));
  expect(draft()).toMatchObject({
    address: "9 Quai Jules Courmont",
    postalCode: "69002",
    city: "Lyon",
    isManuallyEdited: true,
  });
  await userEvent.click(screen.getByRole("checkbox"));
  await userEvent.click(screen.getByRole("button", { name: "Valider" }));
  await waitFor(() => expect(onConfirm).toHaveBeenCalledOnce());
  expect(customers.get(COMPTOIR.id, "yuki-tanaka")).toMatchObject({
    addressLine1: "9 Quai Jules Courmont",
    addressLine2: null,
    postalCode: "69002",
    city: "Lyon",
  });
  expect(notifStore.getState().notifs.at(-1)?.message).toBe("Adresse enregistree sur la fiche client");
});

it("asks where the next customer lives while the one before pays, and lets the same one order again", async () => {
  const { addItem, setCustomer } = CartStore.getState();
  serviceModeStore.getState().setMode("DINE_IN");
  addItem({ menuItemId: "the", name: "Thé", price: 4 });
  setCustomer({ id: "nadia-benali", name: "Nadia Benali", addressLine1: "3 place Sathonay" });
  checkoutStore.setState({ isProcessing: true });
  const sold = CartStore.getState();
  addItem({ menuItemId: "soupe", name: "Soupe", price: 8 });

  const { result } = renderHook(useDeliveryAddress);
  await act(async () => serviceModeStore.getState().setMode("DELIVERY"));
  expect([result.current.isAddressOpen, draft().address]).toEqual([true, ""]);
  render(<DeliveryAddressDialog onConfirm={() => undefined} onCancel={() => undefined} />);
  await userEvent.click(screen.getByText(/^Attribuer a un client/));
  await userEvent.type(screen.getByPlaceholderText("Nom ou telephone..."), "Nadia");
  await userEvent.click(await screen.findByText("Nadia Benali"));
  act(() => CartStore.getState().removeSold(sold));
  checkoutStore.setState({ isProcessing: false });
  expect([CartStore.getState().customer?.name, draft().address]).toEqual(["Nadia Benali", "3 place Sathonay"]);
});

it("asks a caller for their own address who has no dish yet while a guest pays", async () => {
  const { addItem, setCustomer } = CartStore.getState();
  serviceModeStore.getState().setMode("DINE_IN");
  addItem({ menuItemId: "the", name: "Thé", price: 4 });
  setCustomer({ id: "nadia-benali", name: "Nadia Benali", addressLine1: "3 place Sathonay" });
  checkoutStore.setState({ isProcessing: true });
  const sold = CartStore.getState();
  const { result } = renderHook(useDeliveryAddress);
  await act(async () => serviceModeStore.getState().setMode("DELIVERY"));
  expect([result.current.isAddressOpen, draft().address]).toEqual([true, ""]);
  render(<DeliveryAddressDialog onConfirm={() => undefined} onCancel={() => undefined} />);
  expect(screen.queryByText("Nadia Benali")).toBeNull();
  act(() => CartStore.getState().removeSold(sold));
  checkoutStore.setState({ isProcessing: false });
});

it("brings a known customer home while another delivery is being paid", async () => {
  CartStore.getState().addItem({ menuItemId: "the", name: "Thé", price: 4 });
  setAddress("12 rue Mercière");
  deliveryDraftStore.getState().setField("addressComplement", "3e étage");
  deliveryDraftStore.getState().markManuallyEdited();
  checkoutStore.setState({ isProcessing: true });
  const sold = CartStore.getState();
  // What it costs to go there is heard of only now.
  await isMatched("centre");
  render(<DeliveryAddressDialog onConfirm={() => undefined} onCancel={() => undefined} />);
  await userEvent.click(screen.getByText(/^Attribuer a un client/));
  await userEvent.type(screen.getByPlaceholderText("Nom ou telephone..."), "Antoine");
  await userEvent.click(await screen.findByText("Antoine Lefort"));
  act(() => CartStore.getState().removeSold(sold));
  act(() => checkoutStore.setState({ isProcessing: false }));
  expect(draft()).toMatchObject({ address: "2 place du Gros-Caillou", addressComplement: "" });
});

it("takes no field away from whoever types there when the suggestions come", async () => {
  let answer: (() => void) | undefined;
  hold = (url) => (url.includes("suggest") ? new Promise((resolve) => (answer = resolve)) : undefined);
  render(<DeliveryAddressDialog onConfirm={() => undefined} onCancel={() => undefined} />);
  const street = screen.getByLabelText("Adresse");
  await userEvent.type(street, "9 quai jul");
  await waitFor(() => expect(answer).toBeDefined());
  await userEvent.click(screen.getByLabelText(/^Complément/));
  answer?.();
  await userEvent.setup({ delay: 40 }).keyboard("3e étage, porte gauche");
  expect(draft().addressComplement).toBe("3e étage, porte gauche");
  // They are there for whoever goes back to the street.
  await userEvent.click(street);
  await screen.findByText("Fermer les suggestions");
});

it("brings the next delivery to no floor of the one that is being paid", async () => {
  const { addItem } = CartStore.getState();
  addItem({ menuItemId: "the", name: "Thé", price: 4 });
  setAddress("12 rue Mercière");
  deliveryDraftStore.getState().setField("addressComplement", "3e étage");
  checkoutStore.setState({ isProcessing: true });
  const sold = CartStore.getState();
  render(<DeliveryAddressDialog onConfirm={() => undefined} onCancel={() => undefined} />);
  // Whoever only looks still reads where it goes.
  expect(draft().addressComplement).toBe("3e étage");
  await userEvent.clear(screen.getByLabelText("Adresse"));
  await userEvent.type(screen.getByLabelText("Adresse"), "5 quai");
  act(() => addItem({ menuItemId: "soupe", name: "Soupe", price: 8 }));
  act(() => CartStore.getState().removeSold(sold));
  act(() => checkoutStore.setState({ isProcessing: false }));
  expect(draft()).toMatchObject({ address: "5 quai", addressComplement: "" });
});

it("asks for no address where a delivery comes back with its own", async () => {
  const { addItem } = CartStore.getState();
  addItem({ menuItemId: "the", name: "Thé", price: 4 });
  setAddress("12 rue Mercière");
  const before = wholeSale();
  checkoutStore.setState({ isProcessing: true });
  serviceModeStore.getState().setMode("TAKEAWAY");
  addItem({ menuItemId: "soupe", name: "Soupe", price: 8 });
  const { result } = renderHook(useDeliveryAddress);
  await act(async () => putSale(before));
  expect([result.current.isAddressOpen, draft().address]).toEqual([false, "12 rue Mercière"]);
  checkoutStore.setState({ isProcessing: false });
});

it("offers to save an address only when the record has another", () => {
  const typed = { address: " 3 Place Sathonay ", postalCode: "69001", city: "Lyon" };
  const customer = { id: "n", name: "Nadia", addressLine1: "3 place sathonay", postalCode: "69001", city: "Lyon" };
  expect(shouldOfferAddressSave(typed, customer)).toBe(false);
  expect(shouldOfferAddressSave({ ...typed, city: "" }, customer)).toBe(true);
  expect(shouldOfferAddressSave(typed, { id: "n", name: "Nadia" })).toBe(true);
  expect(shouldOfferAddressSave({ ...typed, address: " " }, customer)).toBe(false);
  expect(shouldOfferAddressSave(typed, null)).toBe(false);
});
