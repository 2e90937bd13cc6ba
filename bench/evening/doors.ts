import type { Page } from "playwright-core";
import { wait } from "@/core/lib/wait";
import { pick, type Random } from "../../server/demo/random";
import type { BackEnd } from "./backEnd";
import type { Cashier } from "./cashier";
import { tap } from "./guests";
import { touch, type Touch } from "./hands";
import type { ListedOrder, Manager } from "./manager";
import { centsOf, money } from "./money";
import { HEARS_OF_EVERY_REFUND, KEEPS_PERCENT, REMEMBERS_BALANCE } from "./serverKind";

/** Dishes without choices and deals, with their prices in cents. */
export const CARD = {
  frites: { name: "Frites maison", category: "Accompagnements", price: 490 },
  "soupe-oignon": { name: "Soupe", category: "Entrées", price: 890 },
  fondant: { name: "Fondant", category: "Desserts", price: 850 },
  "creme-brulee": { name: "Crème brûlée", category: "Desserts", price: 790 },
  cola: { name: "Cola", category: "Boissons fraîches", price: 420 },
} as const;
export type Dish = keyof typeof CARD;
export const CARD_DISHES = Object.keys(CARD) as Dish[];

/** Who pays what stands on the menu. */
const CUSTOMERS = ["Camille Roux", "Nadia Benali", "Yuki Tanaka"];

/** What the points that are used for an order are worth, in cents. */
export const POINTS = { count: "160", worth: 800 };

/** An order that goes through every door of both tills, as the people there saw it. */
export interface Passage {
  mark: string;
  number: string;
  /** What the guest handed over, less what came back, in cents. Credit notes aside. */
  given: number;
  /** The credit notes that the guest got for it, in cents. */
  credited: number;
  dishes: Partial<Record<Dish, number>>;
  /**
   * What the points still take off, in cents. What an order that gets cheaper does not need of them goes back for good.
   */
  pointsWorth: number;
  /** Off the whole order, in percent. */
  percentOff: number;
  customer: string;
  state: "unpaid" | "paid" | "cancelled" | "refunded";
  /** How often the kitchen heard of it. */
  papers: number;
  /** Of these it may not have heard. */
  unsurePapers: number;
  /** How many tickets the kitchen had that evening before. */
  papersBefore: number;
  /** What was done with it, and where. */
  steps: string[];
  /** Messages that told people something untrue. */
  surprises: string[];
}

/** What it costs, in cents. */
export function priceOf({
  dishes,
  pointsWorth,
  percentOff,
}: Pick<Passage, "dishes" | "pointsWorth" | "percentOff">): number {
  const price = CARD_DISHES.reduce((total, dish) => total + CARD[dish].price * (dishes[dish] ?? 0), 0);
  return Math.max(0, price - Math.round((price * percentOff) / 100) - pointsWorth);
}

type Door = "/history" | "/sales?tab=unpaid" | "/";

interface Deed {
  name: string;
  first?: readonly Touch[];
  last: readonly Touch[];
  /** What is pressed when no answer came. Without it, the same again. */
  again?: readonly Touch[];
  /** The till may lose its power with the answer: whoever starts it again begins anew. */
  mayRestart?: boolean;
  isDone: (order: ListedOrder) => boolean;
}

const LOOKS = 40;
const LOOK_MS = 150;
/** Changes of the same moment go on one ticket: people take longer. */
const BETWEEN_MS = 2200;
const CHANGES = /\/api\/(orders|payments|admin\/(orders|kds|credit-notes|cash\/deposits))\b/;
const AMOUNT = "([\\d\\s]+[,.]\\d\\d)";

/** Opens an order of a list. After midnight the numbers begin anew: its note says which one it is. */
export async function openListed(page: Page, number: string, mark: string): Promise<void> {
  const rows = page.getByRole("button", { name: `#${number}`, exact: true });
  // The latest order is open from the beginning, and may be another one of the same guests.
  const panel = page
    .getByLabel(/^Details de la commande/)
    .filter({ hasText: mark })
    .filter({ has: page.getByRole("heading", { name: new RegExp(`#${number}(?!\\d)`) }) });

  for (let turn = 0; turn < LOOKS; turn += 1) {
    const count = await rows.count();
    if (count > 0)
      await rows
        .nth(turn % count)
        .dispatchEvent("click", {}, { timeout: 1000 })
        .catch(() => undefined);
    // Whoever touches the next one too early has that one in front of them a moment later.
    const isOpen = await panel.waitFor({ timeout: 1500 }).then(
      () => true,
      () => false,
    );

    if (isOpen) return;
  }

  throw new Error(`${mark} is not among the orders #${number}: ${await page.locator("body").innerText()}`);
}

/**
 * One of the till's next changes of an order is made, and its answer does not come back. Neither does the till, when it
 * loses its power.
 */
export async function loseAnswer(
  { device, page }: Cashier,
  spared: number,
  isOut = false,
): Promise<() => Promise<void>> {
  let left = spared;
  await device.route(CHANGES, async (route) => {
    if (route.request().method() === "GET" || left-- !== 0) return route.fallback();
    await route.fetch().catch(() => undefined);
    await (isOut ? page.reload() : route.abort("connectionreset")).catch(() => undefined);
  });
  return () => device.unroute(CHANGES);
}

/** Answers the question of a till whose server cannot say what became of a write. */
async function sayChecked({ page }: Cashier, steps: string[]): Promise<void> {
  const answer = page.getByRole("button", { name: "J'ai vérifié" });

  for (let left = await answer.count(); left > 0; left -= 1) {
    steps.push("said that they had looked");
    await answer
      .first()
      .dispatchEvent("click", {}, { timeout: 1000 })
      .catch(() => undefined);
  }
}

export interface House {
  backEnd: BackEnd;
  cashiers: readonly Cashier[];
  manager: Manager;
}

/**
 * Orders something at one till, and changes, pays and gives back whatever people may want, at whatever till stands
 * free.
 */
export async function goThroughDoors(
  house: House,
  random: Random,
  mark: string,
  papersBefore: number,
): Promise<Passage> {
  const { backEnd, cashiers, manager } = house;
  const chance = (share: number): boolean => random() < share;
  const someone = (): Cashier => pick(random, cashiers);
  const isDeferred = chance(0.7);
  const passage: Passage = {
    mark,
    number: "",
    given: 0,
    credited: 0,
    dishes: {},
    pointsWorth: isDeferred && chance(0.4) ? POINTS.worth : 0,
    percentOff: 0,
    customer: pick(random, CUSTOMERS),
    state: "unpaid",
    papers: 0,
    unsurePapers: 0,
    papersBefore,
    steps: [],
    surprises: [],
  };

  if (passage.pointsWorth === 0 && chance(0.4) && KEEPS_PERCENT) passage.percentOff = 10;
  const { dishes } = passage;
  let isHeld = isDeferred && chance(0.3);
  const refunded = new Set<Dish>();
  let deposit = 0;

  const ordered = () => CARD_DISHES.filter((dish) => dishes[dish]);
  const left = () => ordered().filter((dish) => !refunded.has(dish));
  const missing = () => CARD_DISHES.filter((dish) => !dishes[dish]);
  const panel = () => `^Details de la commande .*#${passage.number}\\b`;
  /** On the board. After midnight the numbers begin anew, while the last guests of the evening are still served. */
  const card = () => `^#${passage.number}\\b.*${mark}`;
  const inPanel = (name: string): Touch => ({ tap: name, at: panel() });
  const addInRegister = (dish: Dish): Touch[] => [tap(`^${CARD[dish].category}`), tap(`^${CARD[dish].name}`)];
  const isAsOrdered = ({ items }: ListedOrder) =>
    CARD_DISHES.every(
      (dish) =>
        items.reduce((sum, { productId, quantity }) => (productId === dish ? sum + quantity : sum), 0) ===
        (dishes[dish] ?? 0),
    );

  const expect = (what: string, seen: number, wanted: number) => {
    if (seen !== wanted) passage.surprises.push(`${what}: ${money(seen)} in place of ${money(wanted)}`);
  };

  const see = async (): Promise<ListedOrder> => {
    const order = await manager.find(mark);
    if (!order) throw new Error(`There is no order ${mark}`);
    return order;
  };

  const enter = async ({ page }: Cashier, door: Door): Promise<void> => {
    const { number } = passage;
    await page.evaluate((hash) => void (location.hash = hash), door);

    if (door === "/") {
      const shown = page
        .getByRole("article")
        .filter({ hasText: mark })
        .getByRole("button", { name: `Commande #${number}`, exact: true })
        .first();

      // Cards far from the screen are not drawn.
      for (let turn = 0; turn < LOOKS && !(await shown.isVisible()); turn += 1) {
        await page.evaluate(
          (top) => document.querySelectorAll("section > div").forEach((column) => column.scrollTo(0, top)),
          (turn % 10) * 400,
        );
        await wait(LOOK_MS);
      }

      await touch(page, [{ tap: `^Commande #${number}$`, at: card() }]);
    } else {
      if (door === "/history") await touch(page, [{ write: "N° de commande", text: number }]);
      await openListed(page, number, mark);
    }

    await touch(page, [{ read: "Total TTC", at: panel() }]);
  };

  /** Does it, presses again where no answer came, and waits until it is so. Gives what was read on the way. */
  const act = async (
    cashier: Cashier,
    door: Door | "here",
    { name, first = [], last, again = last, mayRestart = false, isDone }: Deed,
  ): Promise<string[]> => {
    const { page, till, heard } = cashier;
    const from = heard.length;
    const isLost = chance(0.3);
    const isOut = isLost && mayRestart && chance(0.5);
    passage.steps.push(`${name} (${till} ${door}${isOut ? ", power lost" : isLost ? ", answer lost" : ""})`);

    try {
      if (door !== "here") await enter(cashier, door);
      const read = await touch(page, first);
      if (chance(0.15)) await manager.serve(mark);
      const restore = isLost ? await loseAnswer(cashier, chance(0.3) ? 1 : 0, isOut) : undefined;
      const press = touch(page, last);
      // The page may be gone before it has said that it was pressed.
      read.push(...(await (isOut ? press.catch(() => []) : press)));

      if (restore) {
        await wait(1500);
        await restore();

        if (!isOut) {
          // Whoever got no answer presses again, if there is still something to press.
          await touch(page, again, 1000).catch(() => undefined);
        } else if (door !== "here" && !isDone(await see())) {
          await enter(cashier, door);
          await touch(page, [...first, ...last]);
        }
      }

      for (let looks = LOOKS; !isDone(await see()); looks -= 1) {
        if (looks === 0) throw new Error("It is never done");
        await wait(LOOK_MS);

        if (looks % 10 === 0 && looks < LOOKS) {
          // It has not been done, and they say so.
          await sayChecked(cashier, passage.steps);
          await touch(page, again, 1000).catch(() => undefined);
        }
      }

      passage.pointsWorth = Math.min(passage.pointsWorth, priceOf({ dishes, pointsWorth: 0, percentOff: 0 }));
      return read;
    } catch (error) {
      throw new Error(
        `${mark}, ${passage.steps.join(", ")}: ${String(error)}\nSaid: ${heard.slice(from).join(" / ")}\nShown: ${await page.locator("body").innerText()}`,
        { cause: error },
      );
    }
  };

  const leave = async ({ page }: Cashier): Promise<void> => {
    await page.evaluate(() => void (location.hash = "/manual"));
    await wait(BETWEEN_MS);
  };

  const callOff = () => {
    passage.papers += 1;
    if (!HEARS_OF_EVERY_REFUND && passage.steps.at(-1)?.endsWith(" lost)")) passage.unsurePapers += 1;
  };

  const isInKitchen = () => isDeferred || passage.state === "paid";
  const anyDoor = (): Door =>
    pick(random, isDeferred && passage.state === "unpaid" ? ["/history", "/sales?tab=unpaid", "/"] : ["/history", "/"]);
  const owed = () => priceOf(passage);

  const begin = async () => {
    const cashier = someone();
    const order: Touch[] = [tap("^Sur place")];

    for (const dish of [
      pick(random, ["soupe-oignon", "fondant"] as const),
      pick(random, ["frites", "cola", "creme-brulee"] as const),
    ]) {
      dishes[dish] = 1;
      order.push(...addInRegister(dish));
    }

    order.push(tap("^Client$"), { write: "Nom ou telephone", text: passage.customer }, tap(`^${passage.customer}`));
    if (passage.pointsWorth > 0) order.push({ write: "Points à utiliser", text: POINTS.count }, tap("^Utiliser$"));
    if (passage.percentOff > 0) order.push(tap("^Remise$"), tap(`^${passage.percentOff} %`), tap("^Appliquer"));
    if (isHeld) order.push(tap("^Envoyer plus tard"), tap("^Plus tard \\(envoi"));
    order.push({ write: "Note pour toute la commande", text: mark });
    if (!isDeferred) await backEnd.setTerminal("refuse");
    const { due, said } = await cashier.serve(
      { mark, payment: isDeferred ? "later" : "card", order, tip: false, table: "" },
      false,
    );

    if (!isDeferred) await backEnd.setTerminal("accept");
    passage.steps.push(`${isDeferred ? "ordered" : "card refused"} (${cashier.till}: ${said.join(" / ")})`);
    passage.number = (await see()).displayOrderNumber;
    passage.papers = isDeferred ? 1 : 0;
    expect("Ordered", due, owed());
    await wait(BETWEEN_MS);
  };

  const takeDeposit = async () => {
    const euros = Math.floor((owed() - deposit) / 300);
    if (euros < 1) return;

    const cashier = someone();
    const wanted = deposit + euros * 100;
    const first = [{ write: "Montant de l'acompte", text: String(euros) }];
    await act(cashier, "/sales?tab=unpaid", {
      name: `deposit ${euros}`,
      mayRestart: true,
      first,
      last: [{ tap: "^Encaisser$", at: "^Acompte" }],
      isDone: ({ due }) => Math.round(due.deposit * 100) === wanted,
    });
    passage.given += euros * 100;
    deposit = wanted;
    await leave(cashier);
  };

  const returnDeposit = async () => {
    if (deposit === 0) return;

    const cashier = someone();
    await act(cashier, "/sales?tab=unpaid", {
      name: "deposit back",
      mayRestart: true,
      last: [tap("^Rendre l'acompte")],
      isDone: ({ due }) => due.deposit === 0,
    });
    passage.given -= deposit;
    deposit = 0;
    await leave(cashier);
  };

  /** Gives the touches that change the order in the register. */
  const changeLines = (): Touch[] => {
    const [single] = ordered().filter((dish) => dishes[dish] === 1);

    if (single && ordered().length > 1 && chance(0.4)) {
      delete dishes[single];
      return [tap(`^Retirer ${CARD[single].name}`)];
    }

    const dish = pick(random, CARD_DISHES);
    dishes[dish] = (dishes[dish] ?? 0) + 1;
    return addInRegister(dish);
  };

  const toRegister = (): Touch[] => [
    inPanel("^Modifier la commande"),
    { read: `Modification commande #${passage.number}(?!\\d)` },
    { read: "Vider" },
  ];

  const editInRegister = async () => {
    const cashier = someone();
    const door = anyDoor();
    await act(cashier, door, {
      name: "edit",
      first: [...toRegister(), ...changeLines()],
      last: [tap("^Enregistrer sans encaisser")],
      isDone: isAsOrdered,
    });
    if (isInKitchen()) passage.papers += 1;
    await leave(cashier);
  };

  /** Two people change the order at once: the second goes on from what the first one made of it. */
  const editTogether = async () => {
    const [one, other] = chance(0.5) ? cashiers : cashiers.toReversed();
    if (!one || !other) return;

    for (const cashier of [one, other]) {
      await enter(cashier, anyDoor());
      await touch(cashier.page, toRegister());
    }

    for (const cashier of [one, other]) {
      const dish = pick(random, CARD_DISHES);
      dishes[dish] = (dishes[dish] ?? 0) + 1;
      await act(cashier, "here", {
        name: "edit together",
        first: addInRegister(dish),
        last: [tap("^Enregistrer sans encaisser")],
        isDone: isAsOrdered,
      });
      if (isInKitchen()) passage.papers += 1;
      await wait(BETWEEN_MS);
    }

    await leave(one);
    await leave(other);
  };

  const name = async () => {
    const customer = pick(
      random,
      CUSTOMERS.filter((each) => each !== passage.customer),
    );
    const cashier = someone();
    const first = [
      inPanel("^(Attribuer un client|Changer)$"),
      { write: "Nom ou telephone", text: customer, at: panel() },
    ];

    await act(cashier, anyDoor(), {
      name: customer,
      mayRestart: true,
      first,
      last: [inPanel(`^${customer}`)],
      isDone: ({ customerName }) => customerName === customer,
    });
    passage.customer = customer;
    await leave(cashier);
  };

  const pay = async () => {
    const cashier = someone();
    const isDone = ({ paymentStatus }: ListedOrder) => paymentStatus === "SUCCEEDED";
    const due = owed() - deposit;
    const isQuick = !isDeferred && chance(0.4);
    let asked = due;

    if (isQuick)
      await act(cashier, "/", {
        name: "pay quickly",
        mayRestart: true,
        last: [{ tap: "^Espèces$", at: card() }],
        isDone,
      });
    else if (chance(0.3)) {
      const first = [...toRegister(), tap("^Encaisser"), { read: `À payer ?${AMOUNT}` }, tap("^Espèces")];
      const read = await act(cashier, anyDoor(), {
        name: "pay in the register",
        first,
        last: [tap("^Valider")],
        again: [{ try: "^Encaisser" }, { try: "^Espèces" }, { try: "^Valider" }],
        isDone,
      });

      asked = centsOf(read.at(-1));
    } else {
      const sum = { read: `${deposit > 0 ? "(?:Reste dû|À rendre)" : "Total TTC"} ?${AMOUNT}`, at: panel() };
      const isCash = chance(0.5);
      // Where points have paid for all of it, no money has to be counted.
      const [first, last] =
        due <= 0 ? [[sum], [inPanel("^Espèces")]] : [[sum, inPanel("^Espèces")], [inPanel("^Confirmer — rendu")]];
      const deed = isCash ? { first, last } : { first: [sum], last: [inPanel("^Encaissement hors logiciel")] };
      const [read] = await act(cashier, anyDoor(), {
        name: isCash ? "pay in cash" : "pay at the counter",
        mayRestart: true,
        ...deed,
        isDone,
      });

      asked = due < 0 ? -centsOf(read) : centsOf(read);
    }

    expect("Asked", asked, due);
    passage.given += asked;
    deposit = 0;
    passage.state = "paid";
    if (!isDeferred) passage.papers += 1;
    await leave(cashier);
  };

  const collectBalance = async (cashier: Cashier, door: Door | "here") => {
    const first = [...(door === "here" ? [] : [inPanel("^Encaisser le solde")]), { read: `Solde du : ?${AMOUNT}` }];
    const last = [tap(`^${pick(random, ["Espèces", "Carte", "Comptoir"])}`)];
    // Once the question is gone, the card of another order may have a button of that name.
    const [sum] = await act(cashier, door, {
      name: "collect the balance",
      first,
      last,
      again: [{ read: "Solde du :" }, ...last],
      isDone: ({ due }) => due.left === 0,
    });

    passage.given += centsOf(sum);
  };

  const adjust = async () => {
    const cashier = someone();
    const edits: Touch[] = [];
    const [gone] = left();

    if (gone && left().length > 1 && chance(0.6)) {
      delete dishes[gone];
      // Two people added the same: it stands there twice.
      const lines = (await see()).items.filter(({ productId }) => productId === gone);
      edits.push({ tap: "^Retirer", at: `^\\d+x ${CARD[gone].name}`, times: lines.length });
    }

    const [added] = missing().filter((dish) => dish !== gone);

    if (added && (edits.length === 0 || chance(0.4))) {
      dishes[added] = 1;
      edits.push({ write: "Rechercher un article", text: CARD[added].name }, tap(`^${CARD[added].name}`));
    }

    if (edits.length === 0) return;

    await act(cashier, anyDoor(), {
      name: "change the paid order",
      first: [inPanel("^Modifier la commande"), ...edits],
      last: [tap("^Enregistrer \\(")],
      isDone: isAsOrdered,
    });
    passage.papers += 1;
    const { due } = await see();

    if (due.left === 0) {
      const [outcome] = await touch(cashier.page, [{ read: `(Un avoir de ?${AMOUNT}|Total TTC)` }]);

      if (outcome?.startsWith("Un avoir")) {
        passage.credited += centsOf(outcome);
        await touch(cashier.page, [tap("^Fermer$")]);
      }
    } else if (chance(0.5) || !REMEMBERS_BALANCE) await collectBalance(cashier, "here");
    else {
      await touch(cashier.page, [tap("^Encaisser plus tard"), { read: "restent dus" }, tap("^Encaisser plus tard")]);
      await leave(cashier);
      const other = someone();
      if (chance(0.3)) await name();
      await collectBalance(other, anyDoor());
      await leave(other);
    }

    await leave(cashier);
  };

  const refundDish = async () => {
    const dish = pick(random, left());
    if (left().length < 2) return;

    const cashier = someone();
    const before = refunded.size;
    const first = [inPanel(`^\\d+× ${CARD[dish].name}`), { read: `Rembourser la selection \\(${AMOUNT}`, at: panel() }];
    const [sum] = await act(cashier, "/history", {
      name: `refund ${dish}`,
      mayRestart: true,
      first,
      last: [inPanel("^Rembourser la selection"), tap("^Confirmer$")],
      isDone: ({ refundedItemIds = [] }) => refundedItemIds.length > before,
    });

    refunded.add(dish);
    passage.given -= centsOf(sum);
    callOff();
    await leave(cashier);
  };

  /** The dish that was to wait is called for. */
  const sendHeld = async () => {
    if (!isHeld) return;

    isHeld = false;
    const cashier = someone();
    const { items } = await see();
    if (!items.some((item) => item.isHeld)) return;

    await act(cashier, "/", {
      name: "send the held dish",
      mayRestart: true,
      last: [{ tap: "^Envoyer$", at: card() }],
      isDone: (order) => !order.items.some((item) => item.isHeld),
    });
    passage.papers += 1;
    await leave(cashier);
  };

  /** At both tills somebody holds out money for the same order: one of them keeps it. */
  const payAtOnce = async () => {
    const due = owed() - deposit;

    for (const cashier of cashiers) {
      await enter(cashier, "/history");
      await touch(cashier.page, [inPanel("^Espèces"), { read: "Rendu monnaie" }]);
    }

    passage.steps.push("pay at both tills at once");
    await Promise.all(cashiers.map(({ page }) => touch(page, [inPanel("^Confirmer — rendu")]).catch(() => undefined)));

    for (let looks = LOOKS; (await see()).paymentStatus !== "SUCCEEDED"; looks -= 1) {
      if (looks === 0) throw new Error(`${mark} is paid at none of both tills`);
      await wait(LOOK_MS);
    }

    passage.given += due;
    deposit = 0;
    passage.state = "paid";
    if (!isDeferred) passage.papers += 1;
    for (const cashier of cashiers) await leave(cashier);
  };

  const refundAll = async () => {
    const cashier = someone();
    const isDone = ({ paymentStatus }: ListedOrder) => paymentStatus === "REFUNDED";
    const [ask, confirm] = [inPanel("^Rembourser la commande"), tap("^Confirmer$")];
    if (chance(0.3)) {
      // The guest has complained to both of them.
      for (const each of cashiers) {
        await enter(each, "/history");
        await touch(each.page, [ask]);
      }

      const others = cashiers.filter((each) => each !== cashier);
      await Promise.all([
        act(cashier, "here", { name: "refund at both tills at once", last: [{ try: "^Confirmer$" }], isDone }),
        ...others.map(({ page }) => touch(page, [confirm]).catch(() => undefined)),
      ]);
    } else await act(cashier, "/history", { name: "refund", mayRestart: true, last: [ask, confirm], isDone });
    // What is left of the money: the guest keeps the credit notes.
    passage.given = passage.credited;
    passage.state = "refunded";
    callOff();
    for (const each of cashiers) await leave(each);
  };

  const cancel = async () => {
    const cashier = someone();
    await returnDeposit();
    await act(cashier, "/history", {
      name: "cancel",
      mayRestart: true,
      last: [inPanel("^Annuler la commande"), tap("^Annuler la commande$")],
      isDone: ({ status }) => status === "CANCELLED",
    });
    passage.state = "cancelled";
    if (isDeferred) callOff();
    await leave(cashier);
  };

  await begin();
  const beforePayment = isDeferred
    ? [takeDeposit, returnDeposit, editInRegister, editTogether, name, sendHeld]
    : [editInRegister, name];

  for (let count = Math.floor(random() * 4); count > 0; count -= 1) await pick(random, beforePayment)();

  if (chance(0.12)) await cancel();
  else {
    await (chance(0.2) && owed() > deposit ? payAtOnce() : pay());
    for (let count = Math.floor(random() * 4); count > 0; count -= 1)
      await pick(random, [adjust, adjust, refundDish, name, sendHeld])();
    if (chance(0.2)) await refundAll();
  }

  return passage;
}
