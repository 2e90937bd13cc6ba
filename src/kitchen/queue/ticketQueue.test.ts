/*
 * Runs the kitchen ticket queue from sale to paper against a test shell whose printers can be off,
 * ok or unsure whether a paper came out. Each page is a fresh set of modules over the same
 * localStorage and shell, so opening a second page plays a reload or another window. A scenario
 * sets up the printers, opens a page, hands it tickets, and moves on by passing a later moment to
 * the retry pass. It then compares the papers, the queue and the sign that staff see. Settings
 * have to be changed before the page that should know them is opened.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { Order } from "@/core/orders/order";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { COUNTER, KITCHEN, openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";

let shell: ReturnType<typeof openInShell>;
let hurry: ReturnType<typeof setInterval>;

/** The till as a page loads it: modules of its own, over what the device has kept. */
async function openPage() {
  // Without the reset, the imports below would return the modules of the previous page, with their
  // maps and stores still filled. Older pages stay alive beside the new one, and a test that
  // imports another module later gets the instance that belongs to the page opened last.
  vi.resetModules();
  const [
    { notifStore },
    { printOwnTicket },
    { printKeptTicket, processKitchenRetryQueue },
    { getKitchenPrinter },
    backlog,
    { keepTicket, newTicket, readKitchenRetryQueue },
    settings,
  ] = await Promise.all([
    import("@/core/notify/notifStore"),
    import("./printTicket"),
    import("./kitchenRetries"),
    import("./kitchenPrinter"),
    import("./kitchenBacklog"),
    import("./kitchenRetryQueue"),
    import("@/settings/device/deviceSettingsStore"),
  ]);

  // After the reset, the page has a settings store of its own, apart from the one this test file
  // imported at the top. The state is copied across once, here, so a setting changed afterwards
  // reaches the next page and not this one.
  settings.deviceSettingsStore.setState(deviceSettingsStore.getState());

  return {
    printOwnTicket,
    /** The server had this one for whoever can print it. */
    printGranted: async (ticket: { orderId: string; label: string; order: KitchenOrder; token?: string }) => {
      // The entry goes by the id of the server's ticket instead of the order's. A change and the
      // first ticket of its order are therefore two entries, such as waiter-1 and order-41, though
      // both carry the label 41. Where there is no printer, the ticket stays queued and nothing is
      // thrown.
      const { orderId, label, order: asked, token } = ticket;
      const printer = await getKitchenPrinter();
      keepTicket(newTicket({ ...asked, id: orderId }, label, token));
      if (printer) await printKeptTicket(orderId, printer);
    },
    processKitchenRetryQueue,
    ...backlog,
    // The number counts the copies that are out: ["41", 0] is a ticket of which no copy has been
    // printed yet.
    queue: () => readKitchenRetryQueue().map(({ label, printedRoutes }) => [label, printedRoutes.length]),
    // Measured by the real clock, because the tests fake the timers but not Date.
    due: () =>
      readKitchenRetryQueue().flatMap(({ label, nextAttemptAt }) => (nextAttemptAt <= Date.now() ? label : [])),
    attempts: () => readKitchenRetryQueue().map(({ attempts }) => attempts),
    owned: () =>
      readKitchenRetryQueue()
        .filter(({ owned }) => owned)
        .map(({ orderId }) => orderId),
    // A pair: how many tickets are late, and what somebody has to check. Each item to check has
    // its label and the route of its first paper. The route is undefined for an entry without
    // papers, as for a ticket that was given up.
    sign: () => {
      const { late, toCheck } = backlog.kitchenBacklogStore.getState();

      return [
        late.length,
        toCheck.map((entry) => [entry.label, "papers" in entry ? entry.papers[0]?.routeName : undefined]),
      ];
    },
    messages: () => notifStore.getState().notifs.map(({ message }) => message),
  };
}

const dish = {
  id: "1",
  menuItemId: "tarte",
  categoryId: "c",
  name: "Tarte",
  quantity: 1,
  unitPrice: 5,
  totalPrice: 5,
  options: [],
  isHeld: false,
  firedAt: null,
  courseNumber: null,
};
/**
 * The id follows from the number, so calling this twice with "52" gives the same order to the
 * queue, with a newer createdAt.
 */
const order = (displayOrderNumber: string) =>
  ({
    id: `order-${displayOrderNumber}`,
    orderNumber: displayOrderNumber,
    displayOrderNumber,
    status: "PAID",
    createdAt: new Date().toISOString(),
    totalAmount: 5,
    items: [dish],
  }) as unknown as Order;
/**
 * Both zones take the same dish, so one order makes two copies on two printers. With one printer
 * off, the error speaks of 1/2.
 */
const zones = () =>
  deviceSettingsStore.getState().setKitchenPrinterRoutes([
    { id: "1", name: "Bar", printerPath: COUNTER, categoryIds: [], productIds: ["tarte"], copies: 1, enabled: true },
    { id: "2", name: "Pass", printerPath: KITCHEN, categoryIds: [], productIds: ["tarte"], copies: 1, enabled: true },
  ]);

beforeEach(() => {
  // Tickets outlast a page by way of storage, so what one test leaves waiting would be printed in
  // the next.
  localStorage.clear();
  // Waiting goes ten times as fast.
  hurry = setInterval(() => void vi.advanceTimersByTime(100), 10);
  // This has to come after the interval above, which must run on the real clock to push the fake
  // one: 100 ms for every 10 ms, so a wait of 2000 ms takes about 200 ms. Date is left out of the
  // list, which keeps Date.now() real; tests that need a later moment pass it to the retry pass.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval"] });
  shell = openInShell();
  const { setPrinters, setAutoPrintKitchen, setKitchenPrinterRoutes } = deviceSettingsStore.getState();
  // One kitchen printer and no zones: a ticket is a single paper, on the route that shows up as
  // "Cuisine".
  setPrinters(null, KITCHEN);
  setAutoPrintKitchen(true);
  setKitchenPrinterRoutes([]);
});
afterEach(() => {
  shell.close();
  // The real timers must be back before the next line. The faked clearInterval does not know the
  // real interval, which would go on ticking into the next test.
  vi.useRealTimers();
  clearInterval(hurry);
});

it("goes on with a ticket of the counter until the printer is back, and with its later change", async () => {
  const page = await openPage();
  shell.setState(KITCHEN, "off");
  await expect(page.printOwnTicket(order("41"))).rejects.toThrow("Imprimante non connectee");
  const change = { ...order("41"), kitchenModification: true, items: [{ ...dish, name: "AJOUT: Tarte" }] };
  // The change is refused for the sake of the order on paper: a cook must not read an addition to
  // a ticket that has not come out. It is queued behind the first one, so both count as late.
  await expect(page.printGranted({ orderId: "waiter-1", label: "41", order: change })).rejects.toThrow(
    "un bon plus ancien attend cette imprimante",
  );
  expect([page.queue(), page.sign()]).toEqual([
    [
      ["41", 0],
      ["41", 0],
    ],
    [2, []],
  ]);

  shell.setState(KITCHEN, "ok");
  // The moment is passed in, 21 seconds ahead, so the first retry is due without any waiting. One
  // pass brings out both tickets, the older one first.
  await page.processKitchenRetryQueue(Date.now() + 21_000);
  expect(shell.tickets(KITCHEN).map((ticket) => ticket.includes("MODIFICATION"))).toEqual([false, true]);
  expect([page.queue(), page.sign()]).toEqual([[], [0, []]]);
});

it("tries a ticket again as soon as the device's clock was set back", async () => {
  const page = await openPage();
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("43")).catch(() => undefined);
  shell.setState(KITCHEN, "ok");
  // The next try was noted an hour and some seconds after this moment. Comparing the two times
  // alone would leave the ticket waiting until the clock had caught up.
  await page.processKitchenRetryQueue(Date.now() - 3_600_000);
  expect(shell.tickets(KITCHEN)).toHaveLength(1);
});

it.each(["after the printer is back", "while it is still off"])(
  "brings out the first ticket of an order before a change that is made %s",
  async (when) => {
    const page = await openPage();
    shell.setState(KITCHEN, "off");
    await page.printOwnTicket(order("51")).catch(() => undefined);
    const start = Date.now();
    // By now the first ticket is tried every two minutes only.
    for (const seconds of [21, 60, 130]) await page.processKitchenRetryQueue(start + seconds * 1000);
    const change = {
      orderId: "waiter-2",
      label: "51",
      order: { ...order("51"), kitchenModification: true, items: [{ ...dish, name: "RETIRE: Tarte" }] },
    };

    if (when.startsWith("while")) {
      await page.printGranted({ ...change, token: "2" }).catch(() => undefined);
      // Given back, it would be printed by another till as soon as there is paper.
      expect(page.owned()).toEqual(["order-51", "waiter-2"]);
    }

    shell.setState(KITCHEN, "ok");
    // The last failed pass was at 130 seconds, so with two minutes between tries the first ticket
    // would be due at about 250. That it comes out at 155 shows that the change has brought its
    // next try forward.
    if (when.startsWith("while")) await page.processKitchenRetryQueue(start + 155_000);
    else await page.printGranted(change);
    expect(shell.tickets(KITCHEN).map((ticket) => ticket.includes("ANNULATION"))).toEqual([false, true]);
    expect(page.queue()).toEqual([]);
  },
);

it("prints the copies that are missing, and no other one twice", async () => {
  const page = await openPage();
  deviceSettingsStore.getState().setPrinters(null, null);
  zones();
  shell.setState(KITCHEN, "off");
  await expect((await openPage()).printOwnTicket(order("42"))).rejects.toThrow("1/2");
  shell.setState(KITCHEN, "ok");
  // This page was loaded before the zones were set, so its own settings do not know them. The
  // zones noted with the ticket, whose Bar copy is already out, tell it that Pass is what is
  // missing.
  await page.processKitchenRetryQueue(Date.now() + 21_000);
  expect([shell.tickets(COUNTER).length, shell.tickets(KITCHEN).length]).toEqual([1, 1]);
});

const BAR = "virtual://bar";
const DESSERTS = "virtual://desserts";
/**
 * The id is the name, so a renamed zone has a new id as well. What is out can then no longer be
 * matched by the zone's id.
 */
const zone = (name: string, printerPath: string, ...productIds: string[]) => ({
  id: name,
  name,
  printerPath,
  categoryIds: [],
  productIds,
  copies: 1,
  enabled: true,
});

// The third value is the printer that must bring out the tart. The second case leaves it out, so
// `takes` falls back to DESSERTS. In that case the beer moves to the zone Zinc on another printer,
// and must not be printed there again.
it.each([
  ["another zone takes the dishes over", [zone("Bar", BAR, "biere", "tarte")], BAR],
  ["the other zone has a new name and printer", [zone("Zinc", COUNTER, "biere"), zone("Desserts", DESSERTS, "tarte")]],
  ["the broken printer is replaced", [zone("Bar", BAR, "biere"), zone("Desserts", COUNTER, "tarte")], COUNTER],
])("brings out what waits, and nothing else, when %s meanwhile", async (_what, changed, takes = DESSERTS) => {
  const { setKitchenPrinterRoutes } = deviceSettingsStore.getState();
  setKitchenPrinterRoutes([zone("Bar", BAR, "biere"), zone("Desserts", DESSERTS, "tarte")]);
  const waiting = await openPage();
  for (const printer of [KITCHEN, DESSERTS]) shell.setState(printer, "off");
  const beer = { ...dish, id: "2", menuItemId: "biere", name: "Bière" };
  await expect(waiting.printOwnTicket({ ...order("12"), items: [beer, dish] })).rejects.toThrow();
  expect(shell.tickets(BAR).join()).toContain("Bière");

  setKitchenPrinterRoutes(changed);
  const page = await openPage();
  // Where another printer takes over, DESSERTS stays off, so the tart cannot get out by its old
  // way.
  if (takes !== DESSERTS) shell.setState(KITCHEN, "ok");
  else shell.setState(DESSERTS, "ok");
  await page.printKitchenBacklog();
  const papers = [BAR, COUNTER, DESSERTS, KITCHEN].flatMap((printer) => shell.tickets(printer));
  // The papers of all four printers are read as one text. The beer came out before the change, so
  // a second one on whichever printer would make three matches instead of two.
  expect(
    papers
      .join()
      .match(/Bière|Tarte/g)
      ?.sort(),
  ).toEqual(["Bière", "Tarte"]);
  expect(shell.tickets(takes).join()).toContain("Tarte");
  expect(page.queue()).toEqual([]);
});

it("shows what may have come out until somebody has looked, also after a reload", async () => {
  shell.setState(KITCHEN, "maybe-sent");
  await (await openPage()).printOwnTicket(order("43"));
  const page = await openPage();
  // An unsure print does not reject. The ticket leaves the queue, as trying again by itself could
  // have the dish made twice, and the doubt is kept in storage, where the second page finds it.
  expect([page.queue(), page.sign()]).toEqual([[], [0, [["43", "Cuisine"]]]]);
});

it("goes on for a page that was closed while it printed", async () => {
  zones();
  const { printer } = shell.shell;
  // A print that never ends holds the ticket in the middle of its first copy, the one for the bar.
  // That copy is noted as being sent, which is what the next page has to go by.
  const sent = vi.fn(() => new Promise<never>(() => undefined));
  if (printer) shell.shell.printer = { ...printer, print: sent };
  void (await openPage()).printOwnTicket(order("44"));
  await vi.waitFor(() => expect(sent).toHaveBeenCalledOnce());
  // On pagehide, each ticket that the page is printing is made due at once. The pass of the next
  // page is therefore given no later moment.
  globalThis.dispatchEvent(new Event("pagehide"));
  if (printer) shell.shell.printer = printer;

  const page = await openPage();
  await page.processKitchenRetryQueue();
  // The bar's printer had its copy already: another one could have the dish made twice.
  expect([shell.tickets(COUNTER).length, shell.tickets(KITCHEN).length, page.sign()]).toEqual([
    0,
    1,
    [0, [["44", "Bar"]]],
  ]);
});

it("leaves a ticket at once to the next page though the page was closed before it had loaded what prints", async () => {
  const page = await openPage();
  // Not awaited on purpose: up to its first await, the call has already queued the ticket and
  // entered it among those this page is printing. The pagehide that follows at once finds it
  // there, though the printer has not been loaded.
  const end = page.printOwnTicket(order("70"));
  globalThis.dispatchEvent(new Event("pagehide"));
  expect(page.due()).toEqual(["70"]);
  await end;
});

it("brings out what waits longest with the first ticket that its printer takes again, not minutes later", async () => {
  const page = await openPage();
  const now = Date.now();
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("71")).catch(() => undefined);
  // The second failure of 71 puts its next try beyond 25 seconds. Ticket 72, which has failed
  // once, is due at that moment, so the next pass takes 72 alone.
  await page.processKitchenRetryQueue(now + 25_000);
  await page.printOwnTicket(order("72")).catch(() => undefined);

  // Its paper jams: nothing else is risked.
  shell.setState(KITCHEN, "maybe-sent");
  await page.processKitchenRetryQueue(now + 25_000);
  expect([page.queue(), page.due(), page.messages().at(-1)]).toEqual([
    [["71", 0]],
    [],
    expect.stringContaining("sans confirmation"),
  ]);

  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("73")).catch(() => undefined);
  shell.setState(KITCHEN, "ok");
  // Ticket 73 is due and comes out, which proves that the printer works. That makes 71 due right
  // away, and the pass after this one takes it without a later moment.
  await page.processKitchenRetryQueue(now + 25_000);
  expect([page.queue(), page.due()]).toEqual([[["71", 0]], ["71"]]);
  await page.processKitchenRetryQueue();
  expect(page.queue()).toEqual([]);
});

it("brings out once what still waits for paper when the page is loaded anew, where the shell knows its tickets again", async () => {
  const { printer } = shell.shell;
  if (!printer) throw new Error("No printer");

  const known = new Map<string, ReturnType<typeof printer.print>>();
  let refill = () => {};
  const paper = new Promise<void>((resolve) => (refill = resolve));

  // A number that was asked for before gets the promise of its first print, so the payload goes to
  // the printer once however many pages ask. Both pages share this map, as the shell outlives
  // them.
  const print: typeof printer.print = (payload, number = "") => {
    const end = known.get(number) ?? paper.then(() => printer.print(payload));
    known.set(number, end);
    return end;
  };

  shell.shell.printer = { ...printer, print, remembersPrints: true };
  void (await openPage()).printOwnTicket(order("49"));
  await vi.waitFor(() => expect(known.size).toBe(1));
  globalThis.dispatchEvent(new Event("pagehide"));
  const page = await openPage();
  const pass = page.processKitchenRetryQueue();
  setTimeout(refill, 2000);
  await pass;
  // One known number means that the second page asked under the number of the first. A new one
  // would have made a second paper.
  expect([shell.tickets(KITCHEN).length, known.size, page.queue(), page.sign()]).toEqual([1, 1, [], [0, []]]);
});

it("stops after a while, and keeps the ticket for whoever sees the sign", async () => {
  const page = await openPage();
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("45")).catch(() => undefined);
  // After 46 minutes the ticket is given up: it moves from the queue to what has to be checked,
  // without a route since no paper was sent. Somebody can still print it from there.
  await page.processKitchenRetryQueue(Date.now() + 46 * 60_000);
  expect([page.queue(), page.sign(), page.messages().at(-1)]).toEqual([
    [],
    [0, [["45", undefined]]],
    expect.stringContaining("toujours pas imprimé"),
  ]);

  shell.setState(KITCHEN, "ok");
  await page.printKitchenBacklog();
  expect([shell.tickets(KITCHEN).length, page.sign()]).toEqual([1, [0, []]]);
});

it("prints once what somebody asks for while it waits, or after it was given up", async () => {
  const page = await openPage();
  shell.setState(KITCHEN, "off");
  for (const number of ["52", "53"]) await page.printOwnTicket(order(number)).catch(() => undefined);
  // The error promises that the ticket will come out by itself, so asking must not queue a second
  // one. The next request prints the waiting ticket and leaves 53 alone.
  await expect(page.reprintKitchenTicket(order("52"))).rejects.toThrow("sortira automatiquement");
  shell.setState(KITCHEN, "ok");
  await page.reprintKitchenTicket(order("52"));
  expect([shell.tickets(KITCHEN).length, page.queue()]).toEqual([1, [["53", 0]]]);
  shell.setState(KITCHEN, "off");
  await page.processKitchenRetryQueue(Date.now() + 46 * 60_000);
  shell.setState(KITCHEN, "ok");
  await page.reprintKitchenTicket(order("53"));
  await page.printKitchenBacklog();
  expect([shell.tickets(KITCHEN).length, page.queue(), page.sign()]).toEqual([2, [], [0, []]]);
});

it("prints only the missing paper again, and says so, until somebody has it", async () => {
  zones();
  const sold = order("61");
  const page = await openPage();
  shell.setState(COUNTER, "maybe-sent");
  await page.printOwnTicket(sold);
  const first = shell.tickets(COUNTER).length;

  // The bar's printer is still not sure: it is asked about again. Then it is gone, and nothing is forgotten.
  await page.reprintKitchenTicket(sold);
  expect(page.sign()).toEqual([0, [["61", "Bar"]]]);
  deviceSettingsStore.getState().setPrinters(null, null);
  shell.setState(COUNTER, "off");
  const later = await openPage();
  await expect(later.reprintKitchenTicket(sold)).rejects.toThrow("Imprimante non connectee");
  shell.setState(COUNTER, "ok");
  shell.clear(COUNTER);
  shell.clear(KITCHEN);
  await later.reprintKitchenTicket(sold);
  expect(first).toBe(1);
  expect([shell.tickets(KITCHEN).length, later.sign()]).toEqual([0, [0, []]]);
  expect(shell.tickets(COUNTER)).toEqual([expect.stringMatching(/REIMPRESSION[\s\S]*N°\s61[\s\S]*1x {2}Tarte/)]);

  // With nothing missing, it is the whole order that somebody wants. The other cook has a paper of it.
  await later.reprintKitchenTicket(sold);
  // The counter has two papers, the missing one and this reprint. The kitchen was cleared before,
  // so its single paper comes from this request.
  expect([shell.tickets(COUNTER).length, shell.tickets(KITCHEN)]).toEqual([
    2,
    [expect.stringContaining("REIMPRESSION")],
  ]);
});

it("says of a whole ticket that it is a reprint where this till has printed the first, and asks where another may have", async () => {
  const isMarked = () => shell.tickets(KITCHEN).map((ticket) => ticket.includes("REIMPRESSION"));
  const asks = () => shell.tickets(KITCHEN).map((ticket) => ticket.includes("DEJA RECU ?"));

  // Sold on a waiter's phone. It has printed a paper that got wet, or it cannot print and this is the first.
  await (await openPage()).reprintKitchenTicket(order("71"));
  // The till did not know of a first paper at the first request, so that one asks the cook. Now it
  // has printed one itself and can say for certain that this is a reprint.
  await (await openPage()).reprintKitchenTicket(order("71"));
  expect([isMarked(), asks()]).toEqual([
    [false, true],
    [true, false],
  ]);

  // Here somebody always asks for it: one printer fails, and they press again, or come back later.
  shell.clear(KITCHEN);
  deviceSettingsStore.getState().setAutoPrintKitchen(false);
  deviceSettingsStore.getState().setPrinters(null, null);
  zones();
  shell.setState(COUNTER, "off");
  const page = await openPage();
  await expect(page.reprintKitchenTicket(order("72"))).rejects.toThrow("1/2");
  shell.setState(COUNTER, "ok");
  await (await openPage()).reprintKitchenTicket(order("72"));
  await page.reprintKitchenTicket(order("73"));
  // The kitchen's three papers are the first of 72, which came out while the counter was off, 72
  // again after the reload, and the first of 73. None asks, because this till does not print
  // kitchen tickets by itself.
  expect([isMarked(), asks()]).toEqual([
    [false, true, false],
    [false, false, false],
  ]);
});

it("a customer's ticket that no printer has taken yet is a new one for whoever asks, and comes out once", async () => {
  zones();
  deviceSettingsStore.getState().setPrinters(null, null);
  const page = await openPage();
  const out = () =>
    [COUNTER, KITCHEN].map((path) => shell.tickets(path).map((ticket) => ticket.includes("REIMPRESSION")));

  for (const path of [COUNTER, KITCHEN]) shell.setState(path, "off");
  await page.printGranted({ orderId: "order-74", label: "74", order: order("74"), token: "t" }).catch(() => undefined);
  shell.setState(KITCHEN, "ok");
  await expect(page.reprintKitchenTicket(order("74"))).rejects.toThrow("1/2");
  // The failed tries left no paper, so the first that does come out is no reprint, even though
  // somebody asked for it. The counter's copy, printed later, is unmarked as well.
  expect(out()).toEqual([[], [false]]);
  shell.setState(COUNTER, "ok");
  await page.reprintKitchenTicket(order("74"));
  expect([out(), page.queue()]).toEqual([[[false], [false]], []]);
});

it("prints a missing cancellation as one, also for an order that is cancelled, and no dish that has gone", async () => {
  const page = await openPage();
  const { hasMissingPaper } = await import("./missingPapers");
  const served = { ...order("62"), kitchenTableName: "7" };
  const ticket = {
    ...order(""),
    id: "waiter-9",
    kitchenTableName: "7",
    kitchenCancellation: { reason: "Trop long" },
    items: [{ ...dish, name: "Soupe" }],
  };

  shell.setState(KITCHEN, "maybe-sent");
  await page.printOwnTicket(served, "Table 7");
  await page.printGranted({ orderId: "waiter-9", label: "Table 7", order: ticket });
  shell.setState(KITCHEN, "ok");
  shell.clear(KITCHEN);
  const cancelled = { ...served, status: "CANCELLED" as const, updatedAt: new Date().toISOString() };
  // Same table, but its times lie years before the missing paper. The table's name alone must not
  // tie a paper to an order, as a table serves many orders.
  const others = { ...cancelled, id: "noon", createdAt: "2020-01-01T12:00:00Z", updatedAt: "2020-01-01T13:00:00Z" };
  expect([hasMissingPaper(cancelled), hasMissingPaper(others)]).toEqual([true, false]);
  await page.reprintKitchenTicket(cancelled);
  expect(shell.tickets(KITCHEN)).toEqual([
    expect.stringMatching(/REIMPRESSION[\s\S]*ANNULATION[\s\S]*TABLE 7[\s\S]*-1x {2}Soupe[\s\S]*Trop long/),
  ]);
  expect(hasMissingPaper(cancelled)).toBe(false);
});

it("knows the waiting ticket of an offline sale again when the server has the sale", async () => {
  const page = await openPage();
  const { tellSaleSent } = await import("@/core/connection/sentSales");
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket({ ...order("B94F"), id: "offline-1" }).catch(() => undefined);
  // From here on the queued ticket goes by the server's order and shows the label 54. What it
  // prints was kept at the sale, so the paper still says B94F.
  tellSaleSent("offline-1", order("54"));
  await page
    .printGranted({
      orderId: "waiter-3",
      label: "54",
      order: { ...order("54"), kitchenModification: true, items: [{ ...dish, name: "RETIRE: Tarte" }] },
    })
    .catch(() => undefined);
  expect(page.queue()).toEqual([
    ["54", 0],
    ["54", 0],
  ]);
  shell.setState(KITCHEN, "ok");
  await page.reprintKitchenTicket(order("54"));
  await page.processKitchenRetryQueue(Date.now() + 60_000);
  expect([shell.tickets(KITCHEN).map((ticket) => /N°\s*(\w+)/.exec(ticket)?.[1]), page.queue()]).toEqual([
    ["B94F", "54"],
    [],
  ]);
});

it("brings out a change after the first ticket, though the printer comes back once it has refused that one", async () => {
  const page = await openPage();
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("63")).catch(() => undefined);
  const items = [{ ...dish, name: "RETIRE: Tarte" }];
  const change = { ...order("63"), kitchenModification: true, items };
  const { printer } = shell.shell;
  if (!printer) throw new Error("No printer");

  shell.shell.printer = {
    ...printer,
    // The first ticket is refused and the printer is back right after. The change could now get
    // through, and would reach the cook ahead of the ticket it changes, so it has to wait as well.
    print: (payload) => printer.print(payload).finally(() => shell.setState(KITCHEN, "ok")),
  };
  await page.printGranted({ orderId: "waiter-5", label: "63", order: change }).catch(() => undefined);
  expect(shell.tickets(KITCHEN)).toEqual([]);
  await page.processKitchenRetryQueue(Date.now() + 60_000);
  expect(shell.tickets(KITCHEN).map((ticket) => ticket.includes("ANNULATION"))).toEqual([false, true]);
});

it("tries a waiting ticket at once when its order is changed, whichever till prints the change", async () => {
  const page = await openPage();
  const { hearOfKitchenTicket } = await import("@/kitchen/outside/waiterKitchenTickets");
  shell.setState(KITCHEN, "off");
  for (const number of ["55", "56"]) await page.printOwnTicket(order(number)).catch(() => undefined);
  shell.setState(KITCHEN, "ok");
  hearOfKitchenTicket("change", true, "#55");
  await vi.waitFor(() => expect(page.queue()).toEqual([["56", 0]]));
  expect(shell.tickets(KITCHEN)).toHaveLength(1);
});

it("tries a waiting ticket as often as a change of its order that another till is still to print", async () => {
  const page = await openPage();
  const { hearOfChangedOrder } = await import("./kitchenRetries");
  shell.setState(KITCHEN, "off");
  for (const number of ["57", "58"]) await page.printOwnTicket(order(number)).catch(() => undefined);
  // It has waited for so long that two minutes lie between its tries.
  for (const later of [21_000, 52_000, 113_000]) await page.processKitchenRetryQueue(Date.now() + later);
  hearOfChangedOrder("order-57");
  // The first try is not counted, so the three passes give 3. The changed order starts again from
  // 0 and is due within 21 seconds, while 58 keeps its long pause.
  await vi.waitFor(() => expect(page.attempts()).toEqual([0, 3]));
  shell.setState(KITCHEN, "ok");
  await page.processKitchenRetryQueue(Date.now() + 21_000);
  expect([shell.tickets(KITCHEN).length, page.queue()]).toEqual([1, [["58", 0]]]);
});

it("leaves a waiting ticket to the window that is at it, though the server says there too that its order was changed", async () => {
  const page = await openPage();
  const { hearOfChangedOrder } = await import("./kitchenRetries");
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("60")).catch(() => undefined);
  await page.processKitchenRetryQueue(Date.now() + 21_000);
  // This entry in storage is how a window shows that it is working on the queue. While it holds,
  // word of a change must not reset the count of a ticket that the other window may be printing.
  const lease = { owner: "another window", until: Date.now() + 10_000 };
  localStorage.setItem("caisse_lock_kitchen_retries", JSON.stringify(lease));
  hearOfChangedOrder("order-60");
  expect(page.attempts()).toEqual([1]);
  localStorage.removeItem("caisse_lock_kitchen_retries");
  hearOfChangedOrder("order-60");
  await vi.waitFor(() => expect(page.attempts()).toEqual([0]));
});

it("brings out a change after the first ticket, though another window of the till is at that one", async () => {
  const page = await openPage();
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("61")).catch(() => undefined);
  shell.setState(KITCHEN, "ok");
  const lease = { owner: "another window", until: Date.now() + 10_000 };
  localStorage.setItem("caisse_lock_kitchen_retries", JSON.stringify(lease));
  const items = [{ ...dish, name: "RETIRE: Tarte" }];
  const change = { ...order("61"), kitchenModification: true, items };
  const printed = page.printGranted({ orderId: "waiter-4", label: "61", order: change });
  // About 200 ms of real time, well within the lease of 10 seconds, so the change is held back by
  // the lock and not by a slow start.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  expect(shell.tickets(KITCHEN)).toEqual([]);
  localStorage.removeItem("caisse_lock_kitchen_retries");
  await printed;
  expect(shell.tickets(KITCHEN).map((ticket) => ticket.includes("ANNULATION"))).toEqual([false, true]);
});

it("does not go on trying because the server says that an outside order was claimed for printing", async () => {
  await openPage();
  const { keepTicket, newTicket, noteFailure, notePrinting, retryKitchenPrintsOf } =
    await import("./kitchenRetryQueue");
  const fail = () => noteFailure("order-59", false);
  const isTriedAtOnce = () => retryKitchenPrintsOf("order-59");
  keepTicket(newTicket(order("59"), "59", "token"));
  fail();
  expect(isTriedAtOnce()).toBe(false);
  // The claim of the next try is heard of while it runs, and given back after it.
  notePrinting("order-59");
  expect(isTriedAtOnce()).toBe(false);
  fail();
  // Each try is followed by word of its own claim, which must not count as a change. For this try
  // it was heard while the print ran, so the next word is a real change and gives true. A further
  // call gives false.
  expect([isTriedAtOnce(), isTriedAtOnce()]).toEqual([true, false]);
  fail();
  expect(isTriedAtOnce()).toBe(false);
});

it("keeps a ticket for its own restaurant while another one is on the device", async () => {
  const page = await openPage();
  const { authStore } = await import("@/core/session/authStore");
  const signIn = (restaurantId: string | null) =>
    authStore.setState({
      user: restaurantId ? { id: "ana", email: "", name: "Ana", role: "ADMIN", restaurantId } : null,
    });

  signIn("bistro");
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("48")).catch(() => undefined);
  shell.setState(KITCHEN, "ok");
  signIn("pizzeria");
  await page.processKitchenRetryQueue(Date.now() + 21_000);
  await page.printKitchenBacklog();
  await page.processKitchenRetryQueue(Date.now() + 46 * 60_000);
  // Under the other restaurant the ticket is neither printed nor given up, even after 46 minutes.
  // It still counts as late, so the sign does not hide it.
  expect([shell.tickets(KITCHEN), page.queue(), page.sign()]).toEqual([[], [["48", 0]], [1, []]]);
  signIn("bistro");
  await page.processKitchenRetryQueue(Date.now() + 21_000);
  expect([shell.tickets(KITCHEN).length, page.queue()]).toEqual([1, []]);
  signIn(null);
});

it("no longer prints what somebody has taken note of", async () => {
  const page = await openPage();
  shell.setState(KITCHEN, "off");
  await page.printOwnTicket(order("46")).catch(() => undefined);
  for (const ticket of page.kitchenBacklogStore.getState().late) page.dismissLateTicket(ticket);
  shell.setState(KITCHEN, "ok");
  await page.processKitchenRetryQueue(Date.now() + 21_000);
  expect([shell.tickets(KITCHEN), page.sign()]).toEqual([[], [0, []]]);
});

it("queues nothing that no printer of this till can take", async () => {
  const page = await openPage();
  deviceSettingsStore.getState().setPrinters(null, null);
  const next = await openPage();
  await expect(next.printOwnTicket(order("47"))).rejects.toThrow("Aucune imprimante cuisine configuree");
  shell.close();
  // The older page still has a kitchen printer in its settings, so what fails here is the
  // platform. In both cases the ticket was queued first and is taken out before the error is
  // thrown.
  await expect(page.printOwnTicket(order("47"))).rejects.toThrow("indisponible sur cette plateforme");
  expect(page.queue()).toEqual([]);
});

it("asks about a ticket whose device had lost what came of it, and prints it when it is missing", async () => {
  shell.setState(KITCHEN, "off");
  await expect((await openPage()).printOwnTicket(order("48"))).rejects.toThrow();
  shell.setState(KITCHEN, "ok");
  // The ticket came out after all, and the storage was emptied: what comes back is from before.
  const { noteRestored } = await import("@/core/lib/storage");
  noteRestored(["caisse_kitchen_retry_queue"]);
  const page = await openPage();
  await page.processKitchenRetryQueue(Date.now() + 21_000);
  // The restored entry says that nothing is out, but it may be older than the paper. The pass
  // therefore prints nothing and leaves the question to somebody who can look.
  expect([shell.tickets(KITCHEN).length, page.queue(), page.sign()]).toEqual([0, [], [0, [["48", undefined]]]]);
  await page.printKitchenBacklog();
  expect([shell.tickets(KITCHEN).length, page.sign()]).toEqual([1, [0, []]]);
});
