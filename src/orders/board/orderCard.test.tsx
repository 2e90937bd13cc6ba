import { act, cleanup, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { tellSaleSent } from "@/core/connection/sentSales";
import { notifStore } from "@/core/notify/notifStore";
import type { Order, OrderItem } from "@/core/orders/order";
import { countedLess } from "@/core/orders/service/countedLess";
import { createOrder, fetchOrder, setOrderTip } from "@/core/orders/service/orderService";
import { startCounterPayment } from "@/core/payments/counterPayments";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { saleOf } from "@/core/testing/tillWindow";
import { i18n } from "@/i18n";
import { keepTakenBack } from "@/kitchen/tickets/cooksOfOrder";
import { routeKitchenTickets } from "@/kitchen/tickets/kitchenPlanner";
import { keepReceived } from "@/payments/collect/inHand/moneyInHand";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { SIMULATOR_SETTING } from "../../../server/tpe/simulator";
import { OrderDetailModal } from "../detail/OrderDetailModal";
import { dishCount } from "../detail/orderMoney";
import { HistoryOrderPanel } from "../history/HistoryOrderPanel";
import { ordersStore } from "../ordersStore";
import { isUnderWay, onlyOnce } from "../ordersUnderWay";
import { OrderCard } from "./OrderCard";
import { formatBoardAmount, formatElapsedMinutes, moreItemsLabel, paymentUrgency } from "./orderCardTexts";
import { useCardRetry } from "./useCardRetry";

let backEnd: BackEnd;
const charges = () =>
  backEnd.context.store
    .kind<{ id: string; isVoid?: true; isAccepted: boolean }>("tpe-payment")
    .list(COMPTOIR.id)
    .filter(({ isVoid, isAccepted }) => !isVoid && isAccepted);
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);

const press = async (name: string) => {
  const button = await screen.findByRole("button", { name });
  await waitFor(() => expect(button).toHaveProperty("disabled", false));
  fireEvent.click(button);
};

function Board({ order }: { order: Order }) {
  const { retryingId, retryQuickly, integratedCardReady, integratedCardLabel } = useCardRetry(
    undefined,
    () => undefined,
  );

  return (
    <OrderCard
      order={order}
      onTap={() => undefined}
      showSendToKitchenAction
      showKitchenProgressActions
      onRetryCard={(each) => void retryQuickly(each)}
      isRetryingCard={retryingId === order.id}
      integratedCardReady={integratedCardReady}
      integratedCardLabel={integratedCardLabel}
    />
  );
}

const unpaid = async (more: object = {}) =>
  (await startCounterPayment((await createOrder({ ...saleOf(COMPTOIR.id, "Tarte"), ...more })).order.id)).order;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: false });
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
});
beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
  notifStore.setState({ notifs: [] });
  vi.restoreAllMocks();
});
afterAll(() => backEnd.dispose());

it("also names a sale of an outage as its customer's receipt does", async () => {
  const order = await unpaid();
  tellSaleSent("sale-cdc617", order);
  render(<Board order={order} />);
  screen.getByText("CDC617");
});

it("charges a card once, tip included, even when the answer to the booking is lost", async () => {
  const order = await unpaid({ tip: 1 });
  const before = charges().length;
  let lost = 0;
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/counter/confirm") && lost++ === 0;
  render(<Board order={order} />);
  screen.getByText("5,50 €");
  await press("Carte");
  await waitFor(() => expect(toasts()).toEqual(["Paiement confirme"]));
  expect(charges()).toHaveLength(before + 1);
  expect(charges().at(-1)).toMatchObject({ amount: 550 });
  expect(await fetchOrder(order.id)).toMatchObject({ paymentStatus: "SUCCEEDED", paymentMethod: "CARD" });
});

it("books no card for an order that costs something else by now, and charges no second one", async () => {
  backEnd.knowAdditions();
  const order = await unpaid();
  const before = charges().length;
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 1 });
  render(<Board order={order} />);
  await press("Carte");
  await waitFor(() => expect(charges()).toHaveLength(before + 1));
  await setOrderTip(order.id, 3);
  await waitFor(() => expect(toasts()).toEqual([expect.stringMatching(/carte DEJA DEBITEE/)]));
  await press("Carte");
  await waitFor(() => expect(isUnderWay(order.id)).toBe(false));
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  expect(charges()).toHaveLength(before + 1);
  expect((await fetchOrder(order.id)).status).toBe("AWAITING_PAYMENT");
});

it("takes no cash for an order whose card is being charged, also after the screen was left", async () => {
  const order = await unpaid();
  const before = charges().length;
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 1 });
  render(<Board order={order} />);
  await press("Carte");
  await waitFor(() => expect(charges()).toHaveLength(before + 1));
  cleanup();
  render(<Board order={order} />);
  screen.getByRole("button", { name: "Carte..." });
  expect(screen.getByRole("button", { name: "Espèces" })).toHaveProperty("disabled", true);
  expect(screen.getByRole("button", { name: "Annuler" })).toHaveProperty("disabled", true);
  cleanup();
  render(<HistoryOrderPanel order={order} onClose={() => undefined} onChanged={() => undefined} />);
  for (const name of ["Annuler la commande", "Modifier la commande"])
    expect(screen.getByRole("button", { name })).toHaveProperty("disabled", true);
  await waitFor(() => expect(toasts()).toEqual(["Paiement confirme"]), { timeout: 5000 });
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  expect(await fetchOrder(order.id)).toMatchObject({ paymentStatus: "SUCCEEDED", paymentMethod: "CARD" });
});

it("leaves a refused card and an order that is being paid already alone", async () => {
  const order = await unpaid();
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0, outcome: "refuse" });
  render(<Board order={order} />);
  let end = () => {};
  const other = onlyOnce(order.id, () => new Promise<void>((resolve) => (end = resolve)));
  await press("Carte");
  expect(toasts()).toEqual([]);
  end();
  await other;
  await press("Carte");
  await waitFor(() =>
    expect(toasts()).toEqual([expect.stringMatching(/^TPE: .*\. Commande conservee en attente paiement\.$/)]),
  );
  backEnd.context.store.saveSetting(COMPTOIR.id, SIMULATOR_SETTING, { seconds: 0 });
  expect((await fetchOrder(order.id)).status).toBe("AWAITING_PAYMENT");
  await press("Espèces");
  await waitFor(async () =>
    expect(await fetchOrder(order.id)).toMatchObject({ status: "PAID", paymentMethod: "CASH" }),
  );
});

it("leads to the rest of a shared bill where quick payments would ask for all of it, and not only to its end", async () => {
  const order = await unpaid();
  keepReceived(order.id, [{ method: "CASH", amount: 1 }]);
  const onTap = vi.fn();
  render(<OrderCard order={order} onTap={onTap} />);
  await press("Paiement séparé");
  expect(onTap).toHaveBeenCalledWith(order);
  expect(screen.queryByRole("button", { name: "Espèces" })).toBeNull();
});

it("moves an order on, and shows the first four of its items", async () => {
  const line = (name: string) => saleOf(COMPTOIR.id, name).items[0];
  const order = await unpaid({ items: ["a", "b", "c", "d", "e", "f"].map(line) });
  const { id } = order;
  await ordersStore.getState().confirmOrder(order, "CASH");
  render(<Board order={await fetchOrder(id)} />);
  screen.getByText("+2 articles");
  await press("Envoyer en cuisine");
  await waitFor(async () => expect((await fetchOrder(id)).status).toBe("PREPARING"));
});

it("shows what is said of a dish, also of one that the card has no room for", async () => {
  const sold = await unpaid();
  const items = ["a", "b", "c", "d", "e", "f"].map((id) => ({ ...(sold.items[0] as OrderItem), id, name: id }));
  const order = { ...sold, items: items.map((item) => (item.id === "f" ? { ...item, note: "ALLERGIE NOIX" } : item)) };
  render(<OrderCard order={order} onTap={() => undefined} />);
  const dish = (await screen.findByText("ALLERGIE NOIX")).closest("li");
  within(dish as HTMLElement).getByText("f");
  screen.getByText("+1 article");
  cleanup();
  render(<OrderDetailModal order={order} onClose={() => undefined} />);
  within(screen.getByText("ALLERGIE NOIX").closest("li") as HTMLElement).getByText("f");
});

it("says that another till is charging a card for an order that the kitchen has", async () => {
  const order: Order = { ...(await unpaid()), status: "PREPARING" };
  const { rerender } = render(<Board order={order} />);
  screen.getByText("À régler");
  rerender(<Board order={{ ...order, charging: { deviceId: "another-till", since: new Date().toISOString() } }} />);
  screen.getByText("Paiement en cours");
  expect(screen.queryByText("À régler")).toBeNull();
});

it("writes times and amounts short", () => {
  expect([0, 59, 60, 65, 120].map(formatElapsedMinutes)).toEqual([undefined, "59min", "1h", "1h5", "2h"]);
  expect([4, 5, 10].map((minutes) => paymentUrgency("AWAITING_PAYMENT", minutes))).toMatchObject([
    { isUrgent: false },
    { isUrgent: true, isCritical: false },
    { isCritical: true },
  ]);
  expect(paymentUrgency("READY", 60)).toEqual({ isAwaitingPayment: false, isUrgent: false, isCritical: false });
  expect([formatBoardAmount(12.5), moreItemsLabel(0), moreItemsLabel(1)]).toEqual([
    "12,50\u00a0€",
    undefined,
    "+1 article",
  ]);
});

it("leaves out the dishes that a customer got the money back for", async () => {
  const { order } = await createOrder({
    restaurantId: COMPTOIR.id,
    items: ["expresso", "frites"].map((menuItemId) => ({ menuItemId, name: menuItemId, price: 0, quantity: 1 })),
  });

  const [coffee, fries] = order.items.map(({ id }) => id);
  render(<Board order={{ ...order, status: "PREPARING", refundedItemIds: [coffee ?? ""] }} />);
  screen.getByText("Frites maison");
  expect(screen.queryByText("Expresso")).toBeNull();

  // A plain server does not say which: this till knows what was given back here.
  act(() => keepTakenBack(order, [fries ?? ""]));
  expect(screen.queryByText("Frites maison")).toBeNull();
});

it.each([
  ["fr", "fr"],
  ["fr", "en"],
  ["en", "fr"],
])("nobody makes or counts what a customer paid more, written in %s and read in %s", async (written, read) => {
  const sale = saleOf(COMPTOIR.id, "Tarte");
  await i18n.changeLanguage(written);
  const order = (await countedLess((await createOrder(sale)).order, -1, sale)) ?? expect.fail();
  await i18n.changeLanguage(read);
  render(<Board order={order} />);
  const onBoard = screen.getAllByRole("listitem").map(({ textContent }) => textContent?.trim());
  await i18n.changeLanguage("fr");
  const onPaper = routeKitchenTickets(order, [], "KITCHEN", []).flatMap((job) =>
    job.order.items.map(({ name }) => name),
  );

  expect([order.items.length, onBoard, onPaper, dishCount(order)]).toEqual([2, ["1× Tarte"], ["Tarte"], 1]);
});
