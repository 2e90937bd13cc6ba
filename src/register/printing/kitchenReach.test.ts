import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { REMOVED_LINE_PREFIX } from "@/core/kitchen/ticketDiff";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { watchKitchenChange } from "@/kitchen/spoken/kitchenReach";
import { kitchenReader, kitchenWordStore, withKitchenWord } from "@/kitchen/spoken/kitchenWord";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { KitchenTickets } from "../../../server/orders/kitchen/kitchenTickets";
import { printPaidSale } from "./printRun";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
  vi.spyOn(console, "info").mockImplementation(() => undefined);
});
afterAll(() => backEnd.dispose());

const order = {
  id: "o",
  orderNumber: "12",
  displayOrderNumber: "12",
  status: "PAID",
  totalAmount: 5,
  createdAt: "2026-03-02T12:00:00.000Z",
  items: [],
} as unknown as Order;

it.each<
  [string, { type?: string; isSilent?: boolean; isThisTill?: boolean; hasBoard?: boolean; prints?: boolean }, boolean]
>([
  ["alone", {}, true],
  ["beside a kitchen screen", { type: "KDS" }, false],
  ["beside a kitchen screen that is switched off", { type: "KDS", isSilent: true }, true],
  ["beside another till, whose cooks may read paper", { type: "CAISSE" }, true],
  ["beside another till without a board", { type: "CAISSE", hasBoard: false }, true],
  ["beside the screen of the customers", { type: "QUEUE_DISPLAY" }, true],
  ["that is the only one", { type: "CAISSE", isThisTill: true }, true],
  ["that does not print for the kitchen on purpose", { prints: false }, false],
])(
  "a till without a kitchen printer, %s, tells that the kitchen got nothing: %s",
  async (_name, { type, isSilent = false, isThisTill = false, hasBoard = true, prints = true }, isTold) => {
    const devices = backEnd.context.store.kind<{ id: string }>("device");
    for (const { id } of devices.list(COMPTOIR.id)) devices.remove(COMPTOIR.id, id);
    const lastHeartbeat = new Date(Date.now() - (isSilent ? 3_600_000 : 0)).toISOString();
    if (type)
      devices.create(COMPTOIR.id, {
        identifier: isThisTill ? getDeviceId() : "other",
        type,
        name: type,
        active: true,
        lastHeartbeat,
        platform: "",
        appVersion: "",
      } as never);
    businessStore.setState(({ features }) => ({ features: { ...features, kds: hasBoard } }));
    deviceSettingsStore.setState({
      autoPrintMode: "none",
      autoPrintKitchen: prints,
      printerKitchen: null,
      kitchenPrinterRoutes: [],
    });
    notifStore.setState({ notifs: [] });
    kitchenWordStore.setState({ readers: [] });
    await printPaidSale({ order, payment: { method: "CASH" }, cartLines: [], kitchenNote: "" });
    expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual(
      isTold ? [expect.stringMatching(/^Commande #0*12 : la cuisine n'a rien reçu/)] : [],
    );
  },
);

it("tells it in full once, then by a word in the message of each sale, and in full again when the kitchen's screen fails", async () => {
  const devices = backEnd.context.store.kind<{ id: string }>("device");
  for (const { id } of devices.list(COMPTOIR.id)) devices.remove(COMPTOIR.id, id);
  deviceSettingsStore.setState({
    autoPrintMode: "none",
    autoPrintKitchen: true,
    printerKitchen: null,
    kitchenPrinterRoutes: [],
  });
  kitchenWordStore.setState({ readers: [] });

  const sell = async () => {
    notifStore.setState({ notifs: [] });
    const end = withKitchenWord("Commande encaissee");
    await printPaidSale({ order, payment: { method: "CASH" }, cartLines: [], kitchenNote: "" });
    return [end, notifStore.getState().notifs.length];
  };

  const reminded = "Commande encaissee · à annoncer en cuisine";
  expect([await sell(), await sell(), await sell()]).toEqual([
    ["Commande encaissee", 1],
    [reminded, 0],
    [reminded, 0],
  ]);
  const screen = devices.create(COMPTOIR.id, {
    identifier: "kds",
    type: "KDS",
    name: "",
    active: true,
    lastHeartbeat: new Date().toISOString(),
    platform: "",
    appVersion: "",
  } as never);

  expect([await sell(), await sell()]).toEqual([
    [reminded, 0],
    ["Commande encaissee", 0],
  ]);
  devices.remove(COMPTOIR.id, screen.id);
  expect([await sell(), await sell()]).toEqual([
    ["Commande encaissee", 1],
    [reminded, 0],
  ]);
});

it("stays until it was seen beside other tills, and is not told again where the cooks read the screen", async () => {
  const devices = backEnd.context.store.kind<{ id: string }>("device");
  for (const { id } of devices.list(COMPTOIR.id)) devices.remove(COMPTOIR.id, id);
  const lastHeartbeat = new Date().toISOString();
  devices.create(COMPTOIR.id, { identifier: "other", type: "CAISSE", name: "", active: true, lastHeartbeat } as never);
  businessStore.setState(({ features }) => ({ features: { ...features, kds: true } }));
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: null, kitchenPrinterRoutes: [] });
  kitchenWordStore.setState({ readers: [] });
  notifStore.setState({ notifs: [] });
  const sell = () => printPaidSale({ order, payment: { method: "CASH" }, cartLines: [], kitchenNote: "" });
  await sell();
  const [told] = notifStore.getState().notifs;
  expect(told).toMatchObject({ about: expect.any(String), action: { label: "La cuisine lit l'écran" } });
  expect(withKitchenWord("Encaissée")).toBe("Encaissée · à annoncer en cuisine");
  told?.action?.run();
  // A slip of the finger ends no warning.
  expect(deviceSettingsStore.getState().autoPrintKitchen).toBe(true);
  notifStore.getState().notifs.at(-1)?.action?.run();
  notifStore.setState({ notifs: [] });
  kitchenWordStore.setState({ readers: [] });
  await sell();
  expect([notifStore.getState().notifs, withKitchenWord("Encaissée")]).toEqual([[], "Encaissée"]);
  for (const { id } of devices.list(COMPTOIR.id)) devices.remove(COMPTOIR.id, id);
});

it("tells it in full once a service, which midnight does not end", async () => {
  deviceSettingsStore.setState({ autoPrintKitchen: true, printerKitchen: null, kitchenPrinterRoutes: [] });
  businessStore.setState({ timeZone: "Europe/Paris", dayStartMinutes: 180 });
  vi.useFakeTimers({ toFake: ["Date"], now: new Date("2026-03-14T23:50:00+01:00") });
  kitchenWordStore.setState({ readers: [kitchenReader()] });

  const isRemindedAt = (time: string) => {
    vi.setSystemTime(new Date(time));
    return withKitchenWord("Encaissée") !== "Encaissée";
  };

  expect(
    ["2026-03-15T00:10:00+01:00", "2026-03-15T02:59:00+01:00", "2026-03-15T11:00:00+01:00"].map(isRemindedAt),
  ).toEqual([true, true, false]);
  vi.useRealTimers();
});

it("tells who changed an order when no till prints it for the kitchen, and nobody when one does", async () => {
  backEnd.knowAdditions();
  const { store } = backEnd.context;
  const devices = store.kind<{ id: string }>("device");
  for (const { id } of devices.list(COMPTOIR.id)) devices.remove(COMPTOIR.id, id);
  deviceSettingsStore.setState({ autoPrintKitchen: true });
  kitchenWordStore.setState({ readers: [] });
  notifStore.setState({ notifs: [] });
  const lines = [{ name: `${REMOVED_LINE_PREFIX}Frites`, quantity: 2, categoryId: null, options: [] }];
  const add = () =>
    new KitchenTickets(store).add(COMPTOIR.id, new Date(), { label: "5", kind: "MODIFICATION", lines }).id;
  const [taken, left] = [add(), add()];
  store.kind<{ id: string; claimedBy: string | null }>("waiter-ticket").patch(COMPTOIR.id, taken, { claimedBy: "bar" });
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  watchKitchenChange(taken, "3");
  watchKitchenChange(left, "5");
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(notifStore.getState().notifs).toHaveLength(1));
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(notifStore.getState().notifs.map(({ message }) => message)).toEqual([
    expect.stringMatching(/^Table 5 : la cuisine n'a pas reçu la modification.* — annulé : 2x Frites$/),
  ]);
});
