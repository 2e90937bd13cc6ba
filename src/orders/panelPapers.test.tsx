import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { updateKdsStatus } from "@/core/adminQueue/adminMutations";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { createOrder, deferOrder, fetchOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { catchUpWaiterKitchenTickets } from "@/kitchen/outside/waiterKitchenTickets";
import { readKitchenRetryQueue } from "@/kitchen/queue/kitchenRetryQueue";
import { autoPrintKitchenTicket } from "@/kitchen/table/tableKitchenPrints";
import { KITCHEN, openInShell } from "@/printing/testing/shell";
import { catalogStore } from "@/register/catalog/catalogStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
import { AdjustOrderDialog } from "./detail/edit/AdjustOrderDialog";
import { EditOrderItemsDialog } from "./detail/edit/EditOrderItemsDialog";
import { GivingBack } from "./detail/GivingBack";
import { Reprints } from "./detail/Reprints";
import { giveBack } from "./money/refunds";
import { ordersStore } from "./ordersStore";

/** What is done to an order in its panel reaches the cooks who have its ticket, whoever writes theirs. */

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("with %s", (_name, plain) => {
  let backEnd: BackEnd;
  let shell: ReturnType<typeof openInShell>;
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({ additions: !plain });
    await signIn(COMPTOIR.members[0]?.email, demoPassword());
    await catalogStore.getState().loadMenu();
  });
  afterAll(() => backEnd.dispose());
  beforeEach(() => {
    shell = openInShell();
    deviceSettingsStore.setState({ autoPrintMode: "none", autoPrintKitchen: true, printerKitchen: KITCHEN });
  });
  afterEach(() => {
    cleanup();
    shell.close();
  });

  /** Without a printer of its own the counter's drawer hangs on the kitchen's. */
  const papers = () => shell.tickets(KITCHEN).filter((paper) => !paper.startsWith("[tiroir-caisse"));

  async function take(): Promise<Order> {
    const { order } = await createOrder({
      restaurantId: COMPTOIR.id,
      items: ["curry", "frites"].map((menuItemId) => ({ menuItemId, quantity: 1 })),
    });

    return order;
  }

  const sell = async () =>
    (await confirmCounterPayment((await startCounterPayment((await take()).id)).order.id, "CASH")).order;

  async function owe(): Promise<Order> {
    const { id } = await take();
    await deferOrder(id, "Repassera");
    await updateKdsStatus(id, "PREPARING");
    return fetchOrder(id);
  }

  const press = async (name: string | RegExp, index = 0) =>
    void fireEvent.click(await vi.waitFor(() => screen.getAllByRole("button", { name })[index] as HTMLElement, 10_000));

  /** Takes the chips off, and puts a dessert in their place. */
  async function edit(Dialog: typeof AdjustOrderDialog, order: Order): Promise<void> {
    const onSaved = vi.fn();
    render(<Dialog order={order} onSaved={onSaved} onClose={() => undefined} />);
    fireEvent.change(screen.getByPlaceholderText("Rechercher un article..."), { target: { value: "brûlée" } });
    await press(/^Crème brûlée/);
    await press("Retirer cet article", 1);
    await press(/^Enregistrer/);
    await vi.waitFor(
      () => onSaved.mock.calls.length > 0 || screen.getByRole("dialog", { name: "Regler l'ajustement" }),
      10_000,
    );
  }

  const cancel = (order: Order) => {
    ordersStore.setState({ isInitialized: true, orders: [order] });
    return ordersStore.getState().cancelOrder(order.id);
  };

  async function credit(order: Order): Promise<void> {
    const onCredited = vi.fn();
    const selected = new Set([order.items[1]?.id ?? ""]);
    render(<GivingBack mayCredit order={order} selected={selected} onRefund={undefined} onCredited={onCredited} />);
    await press(/^Emettre un avoir/);
    fireEvent.change(screen.getByLabelText(/^Motif/), { target: { value: "Trop long" } });
    await press(/^Creer/);
    await press("Fermer");
    await vi.waitFor(() => expect(onCredited).toHaveBeenCalled(), 10_000);
  }

  it.each<[string, () => Promise<Order>, (order: Order) => Promise<unknown>, RegExp]>([
    ["a paid order is changed", sell, (order) => edit(AdjustOrderDialog, order), /Crème brûlée/],
    ["an unpaid order is changed", owe, (order) => edit(EditOrderItemsDialog, order), /Crème brûlée/],
    ["an order is given back", sell, (order) => giveBack(order), /RETIRE: Curry/],
    ["a dish is given back", sell, (order) => giveBack(order, [order.items[1]?.id ?? ""]), /^(?!.*Curry)/],
    ["a credit note is given for a dish", sell, credit, /^(?!.*Curry)/],
    ["an order is cancelled", owe, cancel, /RETIRE: Curry/],
  ])("%s: one paper", async (_what, prepare, act, more) => {
    const order = await prepare();
    await act(order);
    if (!plain) await catchUpWaiterKitchenTickets();
    await vi.waitFor(() => expect(papers()).toHaveLength(1), 10_000);
    const paper = papers().join().replaceAll(/\s+/g, " ");
    expect(paper).toMatch(new RegExp(`N° ${getDisplayOrderNumber(order)} .*1x RETIRE: Frites maison`));
    expect(paper).toMatch(more);
  });

  it("a ticket that is printed again leaves out what was given back, and is none once nothing is left", async () => {
    const order = await sell();
    const [curry = "", chips = ""] = order.items.map(({ id }) => id);
    await giveBack(order, [chips]);

    const print = async () => {
      render(<Reprints order={await fetchOrder(order.id)} />);
      shell.clear(KITCHEN);
      await press("Bon cuisine");
      await vi.waitFor(() => expect(papers().join()).toContain("Curry"), 10_000);
    };

    if (plain) await vi.waitFor(() => expect(papers()).toHaveLength(1), 10_000);
    await print();
    expect(papers().join()).not.toContain("Frites");
    cleanup();
    await giveBack(await fetchOrder(order.id), [curry]);
    await vi.waitFor(async () => {
      cleanup();
      render(<Reprints order={{ ...(await fetchOrder(order.id)), status: "PAID" }} />);
      expect(screen.queryByRole("button", { name: "Bon cuisine" })).toBeNull();
    }, 10_000);
  });

  if (plain)
    it("an order that is given back before its ticket could come out gives none", async () => {
      const order = await sell();
      await autoPrintKitchenTicket(order, getDisplayOrderNumber(order));
      shell.clear(KITCHEN);
      shell.setState(KITCHEN, "off");
      await autoPrintKitchenTicket(order, getDisplayOrderNumber(order));
      expect(readKitchenRetryQueue()).toHaveLength(1);
      await giveBack(order);
      await vi.waitFor(() => expect(readKitchenRetryQueue()).toEqual([]));
      expect(papers()).toEqual([]);
    });

  if (plain)
    it("whoever gives a dish back at a till without a kitchen printer hears that the cooks do not know", async () => {
      deviceSettingsStore.setState({ printerKitchen: null });
      const order = await sell();
      const messages = () => notifStore.getState().notifs.map(({ message }) => message);
      const word = `#${getDisplayOrderNumber(order)} : modification à annoncer en cuisine — annulé : 1x Frites maison`;
      await giveBack(order, [order.items[1]?.id ?? ""]);
      await vi.waitFor(() => expect(messages()).toContain(word), 10_000);
      notifStore.setState({ notifs: [] });
      await giveBack({ ...order, status: "COMPLETED" }, [order.items[0]?.id ?? ""]);
      await new Promise((resolve) => setTimeout(resolve, 300));
      expect(messages()).not.toContain(word);
    });

  if (plain) it("was asked for nothing that it does not have", () => expect(backEnd.missed).toEqual([]));
});
