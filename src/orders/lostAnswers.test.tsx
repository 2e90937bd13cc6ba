/*
 * Checks that orders, payments, credit notes, deposits and drawer sessions are written once
 * although the connection fails around them. Each row of WRITES prepares a state and gives an act
 * with its check; each row of FAULTS breaks the connection in its own way, and the two are crossed
 * against two kinds of back end. The faults are shared variables that the server's hooks read on
 * each request, so they must be set after the preparation and put back by mend. Checks read the
 * server's store directly, which works even while a fault is still on. The single cases at the end
 * cover refusals, colleagues who act in between and outcomes that are told only later.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { sendOfflineSale } from "@/core/connection/sendOfflineSale";
import { getClient } from "@/core/http/client";
import { OutcomeUnknown } from "@/core/http/doOnce";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { uuid } from "@/core/lib/ids";
import { notifStore } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { createOrder, deferOrder, fetchOrder, fullEditOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { bookPayments } from "@/payments/collect/bookPayments";
import { createCreditNote, givenBackUnseen } from "@/payments/credits/creditNotes";
import { createDeposit, refundDeposit } from "@/payments/credits/deposits";
import { cashSessionStore } from "@/payments/session/cashSessionStore";
import { catalogStore } from "@/register/catalog/catalogStore";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { cashKinds } from "../../server/cash/records";
import { COMPTOIR, demoPassword } from "../../server/demo/signIn";
import { kinds } from "../../server/model";
import { AdjustOrderDialog } from "./detail/edit/AdjustOrderDialog";
import { EditOrderItemsDialog } from "./detail/edit/EditOrderItemsDialog";
import { giveBack } from "./money/refunds";

let backEnd: BackEnd;
/** Requests that never reach the server. */
let isHeldUp: (url: string) => boolean = () => false;
/** The server itself fails on such calls. */
let isBroken: (url: string) => boolean = () => false;
/** Whose answer is lost, and which the browser sends again by itself: the till hears only what came of the repeat. */
let isSentAgain: (url: string) => boolean = () => false;

const records = () => kinds(backEnd.context.store);
const dishesOf = ({ id }: Order) =>
  records()
    .orders.get(COMPTOIR.id, id)
    .items.map(({ quantity, productId }) => `${quantity} ${productId}`);
/**
 * Bookings of 0 are left out, so an order that no money has moved for gives an empty list. A sale
 * of both dishes reads "SALE 7.1", from 2.20 + 4.90.
 */
const moneyOf = ({ id }: Pick<Order, "id">) =>
  records()
    .payments.list(COMPTOIR.id, { state: id })
    .flatMap(({ kind, amount }) => (amount === 0 ? [] : `${kind} ${amount}`));
const notesOf = ({ id }: Order) =>
  records()
    .creditNotes.list(COMPTOIR.id)
    .filter(({ orderId }) => orderId === id)
    .map(({ code }) => code);
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
/**
 * Looks again for up to ten seconds, for as long as the look throws.
 */
const until = <T,>(look: () => T) => vi.waitFor(look, 10_000);

const requestOf = (...products: string[]) => ({
  restaurantId: COMPTOIR.id,
  items: products.map((menuItemId) => ({ menuItemId, quantity: 1 })),
});
/** 2.20 and 4.90. */
const take = async () =>
  (await startCounterPayment((await createOrder(requestOf("expresso", "frites"))).order.id)).order;
const sell = async () => (await confirmCounterPayment((await take()).id, "CASH")).order;

/**
 * Waits until one button of that name is there, not for the one at the index: a higher index needs
 * its button drawn together with the first.
 */
const press = async (name: string | RegExp, index = 0) =>
  void fireEvent.click(await until(() => screen.getAllByRole("button", { name })[index] as HTMLElement));

async function addDessert() {
  fireEvent.change(screen.getByPlaceholderText("Rechercher un article..."), { target: { value: "brûlée" } });
  await press(/^Crème brûlée/);
}

/** Gives what the editor has come to, or fails as it does. */
async function save(): Promise<string> {
  // Old messages go first, or one from an earlier save could be taken for the answer to this one.
  notifStore.setState({ notifs: [] });
  await press(/^Enregistrer/);
  // What a former case gave back may only now turn out to have no kitchen printer.
  const told = () => toasts().find((message) => !message.includes("annoncer en cuisine"));
  // The outcome shows either as the adjustment dialog or as a message. While there is neither,
  // unreachable throws, and that makes the wait look again.
  const shown = await until(
    () => screen.queryByRole("dialog", { name: "Regler l'ajustement" })?.textContent ?? told() ?? expect.unreachable(),
  );

  // A message of failure becomes a rejection, so that a save in the editor fails like the acts
  // that call a service directly.
  if (!shown.includes("Commande modifiee")) throw new Error(shown);
  return shown;
}

const edit = (Dialog: typeof AdjustOrderDialog, order: Order) =>
  render(<Dialog order={order} onSaved={() => undefined} onClose={() => undefined} />);

/** What a person does, and then what must be true, with what they were told. */
type Act = [act: () => Promise<unknown>, check: (told: unknown) => void];

/**
 * The preparation runs before the fault is set, so its own requests go through. The act may run
 * twice and must therefore repeat what a person would do; the address names the one write that the
 * fault is to hit.
 */
const WRITES: Array<[name: string, address: RegExp, prepare: () => Promise<Act>]> = [
  [
    "a dish added to an unpaid order",
    /\/items$/,
    async () => {
      const order = await take();
      edit(EditOrderItemsDialog, order);
      await addDessert();
      return [save, () => expect(dishesOf(order)).toEqual(["1 expresso", "1 frites", "1 creme-brulee"])];
    },
  ],
  [
    "a dish added to a paid order",
    /\/adjust$/,
    async () => {
      // The 7.10 are paid already, so only the dessert's 7.90 is still due.
      const order = await sell();
      edit(AdjustOrderDialog, order);
      await addDessert();

      return [
        save,
        (told) =>
          expect([dishesOf(order), told]).toEqual([
            ["1 expresso", "1 frites", "1 creme-brulee"],
            expect.stringMatching(/Solde du : 7[.,]90/),
          ]),
      ];
    },
  ],
  [
    "a dish taken off a paid order",
    /\/adjust$/,
    async () => {
      const order = await sell();
      edit(AdjustOrderDialog, order);
      // Index 1 is the second line, the fries: 4.90 go back, and the message must name the one
      // credit note made for them.
      await press("Retirer cet article", 1);

      return [
        save,
        (told) =>
          expect([dishesOf(order), notesOf(order).length, told]).toEqual([
            ["1 expresso"],
            1,
            expect.stringMatching(`4[.,]90.*${notesOf(order)[0]}`),
          ]),
      ];
    },
  ],
  [
    "an order rewritten in the register",
    /\/full-edit$/,
    async () => {
      // The id is made here and not in the act, so a second try carries the same one and can be
      // known as the same edit.
      const [order, editId] = [await take(), uuid()];

      return [
        () => fullEditOrder(order, requestOf("expresso", "creme-brulee"), editId),
        () => expect(dishesOf(order)).toEqual(["1 expresso", "1 creme-brulee"]),
      ];
    },
  ],
  [
    "an order left to be paid later",
    /\/defer$/,
    async () => {
      const order = await take();

      return [
        () => deferOrder(order.id, "Repassera"),
        () => expect([records().orders.get(COMPTOIR.id, order.id).paymentDeferred, moneyOf(order)]).toEqual([true, []]),
      ];
    },
  ],
  [
    "a payment",
    /\/counter\/confirm$/,
    async () => {
      const order = await take();
      // The expectation belongs to the act: a payment that comes back in another state rejects,
      // and so leads to the second try like a thrown error.
      const pay = async () =>
        expect(await bookPayments([{ order, method: "CASH" }], 2)).toMatchObject([{ state: "paid" }]);

      return [pay, () => expect(moneyOf(order)).toEqual(["SALE 7.1"])];
    },
  ],
  ...[/\/api\/orders$/, /\/counter\/confirm$/].map((address): (typeof WRITES)[number] => [
    `an offline sale, at ${address.source}`,
    address,
    async () => {
      // Both tries send this same entry with its id. The sale takes two writes, creating the order
      // and confirming its payment, and the row is built once for each of them.
      const entry = {
        id: `offline-${uuid()}`,
        payload: requestOf("expresso"),
        paymentMethod: "CASH" as const,
        total: 2.2,
        createdAt: new Date().toISOString(),
      };
      // The back end is shared by the cases of a block and keeps their orders, so only the
      // difference counts: 1 means that no second order was made.
      const count = () => records().orders.list(COMPTOIR.id).length;
      const before = count();

      return [
        () => sendOfflineSale(entry),
        (sold) => expect([count() - before, moneyOf(sold as Order)]).toEqual([1, ["SALE 2.2"]]),
      ];
    },
  ]),
  [
    "a second credit note in the words of the first",
    /\/credit-notes$/,
    async () => {
      const order = await sell();
      // The note has the same order, sum and reason each time. The second is nevertheless meant,
      // so the act must give a new code and not the first one again.
      const issue = async () => (await createCreditNote({ orderId: order.id, amount: 2, reason: "Froid" })).code;
      const first = await issue();
      return [issue, (code) => expect(notesOf(order).sort()).toEqual([first, code].sort())];
    },
  ],
  [
    "a credit note for all that was paid",
    /\/credit-notes$/,
    async () => {
      const order = await sell();

      // The note covers the whole 7.10, so a second try can find nothing left to credit. It must
      // come back with the code of the one note that exists.
      return [
        async () => (await createCreditNote({ orderId: order.id, amount: 7.1, reason: "Froid" })).code,
        (code) => expect(notesOf(order)).toEqual([code]),
      ];
    },
  ],
  [
    "a refund of one more dish",
    /\/refund$/,
    async () => {
      const order = await sell();
      const [coffee = "", fries = ""] = order.items.map(({ id }) => id);
      // The coffee is refunded before the fault. The order thus has a refund already, which must
      // not pass for that of the fries.
      await giveBack(order, [coffee]);
      // The dot takes the one character that the formatter puts before the euro sign. The 2.20 of
      // the coffee does not match, so the count of 1 is for the fries alone.
      const said = /^4,90.€ à rendre en espèces$/;

      return [
        () => giveBack(order, [fries]),
        () =>
          expect([moneyOf(order), toasts().filter((text) => said.test(text)).length]).toEqual([
            ["SALE 7.1", "REFUND -2.2", "REFUND -4.9"],
            1,
          ]),
      ];
    },
  ],
  [
    "a second deposit of the same sum",
    /\/deposits$/,
    async () => {
      const order = await take();
      await createDeposit(order.id, 2);

      // The answer is all that is held for the order: 2 + 2 = 4. An answer of 2 would mean that
      // the second deposit was taken for the first.
      return [
        () => createDeposit(order.id, 2, [], 2),
        (held) => expect([held, moneyOf(order)]).toEqual([4, ["DEPOSIT 2", "DEPOSIT 2"]]),
      ];
    },
  ],
  [
    "a deposit given back",
    /\/refund$/,
    async () => {
      const order = await take();
      await createDeposit(order.id, 2);

      // The deposit goes back as a booking of its own with a negative amount; the first one stays.
      return [
        () => refundDeposit(order.id, 2),
        (refunded) => expect([refunded, moneyOf(order)]).toEqual([2, ["DEPOSIT 2", "DEPOSIT -2"]]),
      ];
    },
  ],
  [
    "the opening of the drawer",
    /\/cash\/open$/,
    async () => {
      const { openSession } = cashSessionStore.getState();
      const count = () => cashKinds(backEnd.context.store).sessions.list(COMPTOIR.id).length;
      const before = count();

      return [
        () => openSession(50),
        () => expect([count() - before, cashSessionStore.getState().session?.openingFloat]).toEqual([1, 50]),
      ];
    },
  ],
  [
    "its closing, counted anew for each try",
    /\/cash\/close$/,
    async () => {
      const { openSession, closeSession } = cashSessionStore.getState();
      await openSession(50);
      const closings = () => cashKinds(backEnd.context.store).closures.list(COMPTOIR.id, { state: "SESSION" });
      const before = closings().map(({ id }) => id);
      let counted = 50;
      const made = () => closings().flatMap(({ id, report }) => (before.includes(id) ? [] : report.closingFloat));

      return [
        async () => Number((await closeSession((counted += 1))).closingFloat),
        (shown) => expect([made(), cashSessionStore.getState().session]).toEqual([[shown], null]),
      ];
    },
  ],
];

/**
 * Stands between a failed try and the next, and after each test: a fault left on would hit the
 * case that follows.
 */
const mend = () => {
  isHeldUp = () => false;
  isBroken = () => false;
  isSentAgain = () => false;
  backEnd.faults.dropAnswer = () => false;
};

/** From this write on, nothing is heard of the server. */
function cutAt(address: RegExp) {
  let isCut = false;
  // Once a write has matched, isCut stays true and the answers to all later requests are dropped
  // as well, reads included. Only the answer is lost: the server has done the write.
  backEnd.faults.dropAnswer = ({ method, url }) => (isCut ||= method !== "GET" && address.test(url));
}

/**
 * Shared by the fault's name and the filter on the cases, which compares the two.
 */
const REPEATED = "that the browser sends again by itself";
/** A plain server does these a second time: the till hears of no refusal, and cannot prevent it. */
const DONE_AGAIN: readonly string[] = [
  "a dish added to an unpaid order",
  "a dish added to a paid order",
  "a second credit note in the words of the first",
  "a second deposit of the same sum",
];

const FAULTS: Array<[string, (address: RegExp) => void]> = [
  [
    "whose answer is lost",
    (address) => {
      let writes = 0;
      // Counts matching writes only, because the conditions before it must hold first. The first
      // loses its answer; the second and later ones are heard.
      backEnd.faults.dropAnswer = ({ method, url }) => method !== "GET" && address.test(url) && (writes += 1) === 1;
    },
  ],
  ["with which an outage begins", cutAt],
  [REPEATED, (address) => void (isSentAgain = (url) => address.test(url))],
  ["that does not arrive", (address) => void (isHeldUp = (url) => address.test(url))],
];

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  // The pauses between tries only: a request keeps all its time.
  const later = globalThis.setTimeout;
  // The real function is taken before the spy is set, or the replacement would call itself. Delays
  // of exactly 1000 and 2000 ms become 0; others, such as the ten seconds of a wait, stay as they
  // are.
  vi.spyOn(globalThis, "setTimeout").mockImplementation(((run: () => void, ms?: number) =>
    later(run, ms === 1000 || ms === 2000 ? 0 : ms)) as typeof setTimeout);
});
afterEach(() => {
  // First of all, so that nothing still under way while the dialogs are taken down meets a fault.
  mend();
  cleanup();
  // Each test is another device.
  cashSessionStore.getState().clearSession();
  notifStore.setState({ notifs: [] });
  vi.restoreAllMocks();
});

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("with %s", (_name, plain) => {
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({
      additions: !plain,
      extend: async (app) => {
        app.addHook("onRequest", async ({ url, raw }, reply) => {
          // This hook runs before the route, so a write stopped here leaves nothing in the store.
          // A broken address gets a proper answer with status 500, a held-up one gets none.
          if (isBroken(url)) return reply.status(500).send({});
          if (!isHeldUp(url)) return;
          // Takes the reply out of the framework's hands; the destroyed socket then reaches the
          // till as a failed connection.
          reply.hijack();
          raw.socket.destroy();
        });
        // By now the route has run and its answer is in payload. The same request is put in once
        // more, and the status and body of that second run go out in place of the first.
        app.addHook("onSend", async ({ method, url, headers, body }, reply, payload) => {
          if (method === "GET" || !isSentAgain(url)) return payload;

          // Must be off before the request is put in again: that one passes this hook too and
          // would repeat itself without end.
          isSentAgain = () => false;
          // The body is written out anew and may differ in length. The other headers stay, so the
          // repeat looks to the server like the request before it.
          const { "content-length": _length, ...others } = headers;
          const again = await app.inject({ method: method as "POST", url, headers: others, payload: body as object });
          void reply.status(again.statusCode);
          return again.payload;
        });
      },
    });
    await signIn(COMPTOIR.members[0]?.email, demoPassword());
    await catalogStore.getState().loadMenu();
    // Without a printer, the till would also say that the kitchen got no paper.
    deviceSettingsStore.getState().setAutoPrintKitchen(false);
  });
  afterAll(async () => {
    expect(backEnd.missed).toEqual([]);
    await backEnd.dispose();
  });

  describe.each(FAULTS)("a write %s is done once, when whoever sees a failure tries again", (fault, fail) => {
    // A row is left out only when three things meet: the plain server, the repeat by the browser,
    // and a write on the list above. Under the other faults those writes are tested there too.
    const isTold = ([name]: (typeof WRITES)[number]) => !plain || fault !== REPEATED || !DONE_AGAIN.includes(name);

    it.each(WRITES.filter(isTold))("%s", async (_write, address, prepare) => {
      const [act, check] = await prepare();
      fail(address);
      // A first try that succeeds is not repeated. After a failure the connection is mended before
      // the second try, and a failure of that one fails the case.
      const told = await act().catch(() => {
        mend();
        return act();
      });

      check(told);
    });
  });

  it("a refund is made and told, and refused as such, though the server fails on the order's history", async () => {
    const order = await sell();
    // Only the order's history answers with 500; the refund itself is heard. The second refund
    // must therefore end in the server's own 400 and not in an unknown outcome.
    isBroken = (url) => url.endsWith("/trace");
    await giveBack(order);
    expect([moneyOf(order), toasts()]).toEqual([["SALE 7.1", "REFUND -7.1"], [expect.stringContaining("7,10")]]);
    await expect(giveBack(order)).rejects.toMatchObject({ response: { status: 400 } });
  });

  it("a refund that no answer came for is told once when the server is back, and one that never arrived stays undone", async () => {
    // One refund is held up before the server and must leave no booking. The other, 4.90 for the
    // fries, is booked but its answer is lost.
    const [sold, kept] = [await sell(), await sell()];
    isHeldUp = (url) => url.endsWith("/refund");
    await expect(giveBack(kept)).rejects.toThrow();
    mend();
    cutAt(/\/refund$/);
    await expect(giveBack(sold, [sold.items[1]?.id ?? ""])).rejects.toThrow();
    mend();
    await goOnWithAll();
    // The second pass must find nothing left to tell: one message with a euro sign is expected,
    // not two.
    await goOnWithAll();
    expect([moneyOf(sold), moneyOf(kept), toasts().filter((text) => text.includes("€"))]).toEqual([
      ["SALE 7.1", "REFUND -4.9"],
      ["SALE 7.1"],
      [expect.stringContaining("4,90")],
    ]);
  });

  it("a credit note in other words shows what that order alone was given unseen", async () => {
    const [order, other] = [await sell(), await sell()];
    // The other order's note is there to be left out: the answer may hold one note only, the one
    // of this order.
    await createCreditNote({ orderId: other.id, amount: 1, reason: "Tiède" });
    await giveBack(order, [order.items[0]?.id ?? ""]);
    cutAt(/\/credit-notes$/);
    await expect(createCreditNote({ orderId: order.id, amount: 1, reason: "Froid" })).rejects.toThrow();
    mend();
    // The reason differs from the lost note's, so this is a new wish and not a repeat. The answer
    // lists the unseen note and, beside it, the 2.20 refunded for the coffee.
    expect(await givenBackUnseen({ orderId: order.id, amount: 1, reason: "Trop froid" })).toMatchObject({
      notes: [{ reason: "Froid" }],
      refunded: 2.2,
    });
  });

  // What follows runs against the plain server only.
  if (!plain) return;

  it.each<[string, () => Promise<[colleague: () => Promise<unknown>, act: () => Promise<unknown>, said: RegExp]>]>([
    [
      "a refund",
      async () => {
        const order = await sell();
        // Sent through the bare client, past the functions under test, so the till keeps no trace
        // of having asked for it.
        const refund = () => getClient().post(`/api/admin/orders/${order.id}/refund`, {});
        return [refund, () => giveBack(order), /déjà remboursée/];
      },
    ],
    [
      "a credit note",
      async () => {
        // The first note uses up the whole 7.10, so the same sum again goes beyond what was paid.
        const note = { orderId: (await sell()).id, amount: 7.1, reason: "Froid" };
        return [() => getClient().post("/api/admin/credit-notes", note), () => createCreditNote(note), /dépasse/];
      },
    ],
    [
      "a deposit given back",
      async () => {
        const { id } = await take();
        await createDeposit(id, 2);
        const refund = () => getClient().post(`/api/admin/cash/deposits/${id}/refund`, {});
        return [refund, () => refundDeposit(id, 2), /acompte/];
      },
    ],
    [
      "a dish taken off",
      async () => {
        const order = await sell();
        edit(AdjustOrderDialog, order);
        await press("Retirer cet article", 1);
        const change = { remove: [order.items[1]?.id], add: [] };
        return [() => getClient().patch(`/api/orders/${order.id}/adjust`, change), save, /n'est plus dans/];
      },
    ],
    [
      "the closing of the drawer",
      async () => {
        await cashSessionStore.getState().openSession(50);
        // Read while the session is open, since the request needs the float and the opening time
        // of the very session it closes.
        const { openingFloat, openedAt } = cashSessionStore.getState().session ?? {};
        const close = () => getClient().post("/api/admin/cash/close", { closingFloat: 50, openingFloat, openedAt });
        return [close, () => cashSessionStore.getState().closeSession(50), /Aucune session ouverte/];
      },
    ],
  ])("%s that was made elsewhere before the press is refused, also the second time", async (_what, prepare) => {
    const [colleague, act, said] = await prepare();
    await colleague();
    const hear = () =>
      act().then(
        () => "done",
        (error: unknown) => apiErrorMessage(error, String(error)),
      );

    // Asked twice, because the first refusal must leave nothing behind that lets the second try
    // pass for done.
    expect([await hear(), await hear()]).toEqual([expect.stringMatching(said), expect.stringMatching(said)]);
    expect(toasts().filter((text) => text.includes("€"))).toEqual([]);
  });

  it("a refund of which the repeat was refused is told later when the server went away with it", async () => {
    const order = await sell();

    isSentAgain = (url) => {
      if (!url.endsWith("/refund")) return false;
      // Set at the moment the refund has been made, so the history can no longer be read when the
      // repeat is refused. The till then cannot tell whether the refund was its own.
      isHeldUp = (other) => other.endsWith("/trace");
      return true;
    };

    await expect(giveBack(order)).rejects.toThrow();
    mend();
    await goOnWithAll();
    expect([moneyOf(order), toasts()]).toEqual([["SALE 7.1", "REFUND -7.1"], [expect.stringContaining("7,10")]]);
  });

  it("a deposit is left to the person when a colleague has taken one meanwhile", async () => {
    const { id } = await take();
    isHeldUp = (url) => url.endsWith("/deposits");
    await expect(createDeposit(id, 2)).rejects.toThrow();
    mend();
    // The first deposit never arrived, but the order now holds 1 from elsewhere. The next try
    // cannot tell whose it is and must throw instead of taking money.
    await getClient().post("/api/admin/cash/deposits", { orderId: id, amount: 1 });
    await expect(createDeposit(id, 2)).rejects.toThrow(OutcomeUnknown);
    // Stands for the person's press on the message. After it the deposit goes through, and the
    // answer is 1 + 2 = 3.
    notifStore.getState().notifs.at(-1)?.action?.run();
    expect(await createDeposit(id, 2)).toBe(3);
  });

  it("a colleague's refund does not pass for the one that never arrived", async () => {
    const order = await sell();
    isHeldUp = (url) => url.endsWith("/refund");
    await expect(giveBack(order)).rejects.toThrow();
    mend();
    // The session is kept and put back around the colleague's refund, so that the server books it
    // under another member while the till goes on as before.
    const own = authStore.getState();
    backEnd.addMember(COMPTOIR.id, "lea@comptoir.test");
    await signIn("lea@comptoir.test");
    await getClient().post(`/api/admin/orders/${order.id}/refund`, {});
    authStore.setState(own);
    await goOnWithAll();
    // The order is refunded, but not by this till: it must ask the person to check and may not
    // announce a refund of its own.
    expect(toasts()).toEqual([expect.stringContaining("Vérifiez s'il a été fait")]);
  });

  it("an edit is left to the person when a colleague has changed the order too", async () => {
    const order = await take();
    edit(EditOrderItemsDialog, order);
    await addDessert();
    isHeldUp = (url) => url.endsWith("/items");
    await expect(save()).rejects.toThrow("Erreur modification");
    mend();
    await getClient().patch(`/api/orders/${order.id}/items`, { add: [{ productId: "cola", quantity: 1 }] });
    // The colleague's cola changed the order after the first try, so the second save stops with a
    // warning. The third goes through and adds the dessert once, behind the cola.
    await expect(save()).rejects.toThrow("vérifiez le résultat");
    await save();
    expect(dishesOf(order)).toEqual(["1 expresso", "1 frites", "1 cola", "1 creme-brulee"]);
  });

  it("an edit that was saved unseen is settled, although more was chosen since", async () => {
    const order = await sell();
    edit(AdjustOrderDialog, order);
    await addDessert();
    cutAt(/\/adjust$/);
    await expect(save()).rejects.toThrow("Erreur modification");
    mend();
    // The choice now differs from what was saved unseen. The next save must settle the first one
    // and leave the raised quantity out: the total is 7.10 + 7.90 = 15.
    await press("Augmenter la quantite");
    await press(/^Enregistrer/);
    await until(() => screen.getByText(/Solde du/));
    expect([(await fetchOrder(order.id)).totalAmount, toasts().at(-1)]).toEqual([
      15,
      expect.stringMatching(/^Le premier essai était déjà enregistré/),
    ]);
  });
});
