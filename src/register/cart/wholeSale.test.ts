import { beforeEach, expect, it, vi } from "vitest";
import { buildOfflineOrder } from "@/core/orders/offlineOrder";
import { trainingModeStore } from "@/core/training/trainingMode";
import { checkoutStore } from "../checkout/checkoutStore";
import { deliveryDraftStore } from "../delivery/deliveryDraftStore";
import { editingOrderStore } from "../editing/editingOrderStore";
import { parkedSalesStore, resumeParkedSale } from "../editing/parkedSales";
import { serviceModeStore } from "../serviceModeStore";
import { CartStore } from "./CartStore";

const { setMode } = serviceModeStore.getState();
const { addItem, clear, setCustomer, setDiscount } = CartStore.getState();
const { enterEditMode, exitEditMode, leaveEndedOrder } = editingOrderStore.getState();
const order = buildOfflineOrder("o", { restaurantId: "bistro", items: [] }, "CASH");

const register = () => {
  const { items, discount, customer } = CartStore.getState();
  const { address } = deliveryDraftStore.getState().draft;
  return [items.map(({ name }) => name), serviceModeStore.getState().mode, address, discount?.value, customer?.name];
};

const DELIVERY = [["Pizza"], "DELIVERY", "12 rue Mercière", 10, "Ana"];

const resume = () => {
  clear();
  const [sale] = parkedSalesStore.getState().sales;
  if (sale) resumeParkedSale(sale);
};

const serveNext = () => {
  setMode("DINE_IN");
  addItem({ menuItemId: "cafe", name: "Café", price: 2 });
  expect(deliveryDraftStore.getState().draft.address).toBe("");
};

beforeEach(() => {
  clear();
  setMode("DELIVERY");
  deliveryDraftStore.getState().setField("address", "12 rue Mercière");
  setCustomer({ id: "ana", name: "Ana" });
  setDiscount({ type: "percent", value: 10 });
  addItem({ menuItemId: "pizza", name: "Pizza", price: 12 });
});

it.each<[string, () => void]>([
  [
    "another order is changed",
    () => {
      enterEditMode(order);
      expect(register().slice(0, 3)).toEqual([[], "DINE_IN", ""]);
      exitEditMode();
    },
  ],
  [
    "a colleague ends that order",
    () => {
      enterEditMode(order);
      clear();
      leaveEndedOrder();
      expect(register()).toEqual([[], "DELIVERY", "", undefined, undefined]);
      resume();
    },
  ],
  [
    "somebody practises",
    () => {
      trainingModeStore.getState().toggle();
      clear();
      serveNext();
      trainingModeStore.getState().toggle();
    },
  ],
  [
    "it is refused while the next customer, who eats here, gets the same discount",
    () => {
      checkoutStore.setState({ isProcessing: true });
      serveNext();
      setDiscount({ type: "percent", value: 10 });
      checkoutStore.setState({ isProcessing: false });
      expect(register()).toEqual([["Café"], "DINE_IN", "", 10, undefined]);
      resume();
    },
  ],
  [
    "it is refused once the next customer has said who and where they are, but no dish",
    () => {
      checkoutStore.setState({ isProcessing: true });
      setCustomer({ id: "ben", name: "Ben" });
      deliveryDraftStore.getState().setField("address", "5 rue Garibaldi");
      setMode("DINE_IN");
      checkoutStore.setState({ isProcessing: false });
    },
  ],
])("a delivery is whole again after %s", (_what, interrupt) => {
  interrupt();
  expect(register()).toEqual(DELIVERY);
});

it("leaves the next delivery its address, also the same one, and nothing of the one before", () => {
  const { setField } = deliveryDraftStore.getState();
  const address = () => deliveryDraftStore.getState().draft.address;

  const payFirst = (meanwhile: () => void) => {
    checkoutStore.setState({ isProcessing: true });
    const sold = CartStore.getState();
    meanwhile();
    CartStore.getState().removeSold(sold);
    checkoutStore.setState({ isProcessing: false });
  };

  payFirst(() => {
    serveNext();
    setMode("DELIVERY");
    setField("address", "12 rue Mercière");
    expect(address()).toBe("12 rue Mercière");
  });
  expect(address()).toBe("12 rue Mercière");
  // The fee is heard of when the customer has paid already.
  payFirst(() => setField("zoneFee", 3.5));
  expect(address()).toBe("");
});

it("a delivery keeps its address over a reload", async () => {
  vi.resetModules();
  const page = await import("../delivery/deliveryDraftStore");
  expect(page.deliveryDraftStore.getState().draft.address).toBe("12 rue Mercière");
});
