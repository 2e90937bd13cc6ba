import type { Page } from "playwright-core";
import { checkAccessibility } from "./accessibility";
import { control, press, type Screen } from "./screens";

type Step = Parameters<typeof press>[number];

const DRINK: readonly Step[] = [
  ["button", "Boissons fraîches"],
  ["button", "Cola artisanal"],
];

const after = (steps: readonly Step[], name: string, ...next: Array<(page: Page) => Promise<unknown>>): Screen => ({
  name,
  address: "/manual",
  open: async (page) => {
    await press(...steps)(page);
    for (const act of next) await act(page);
  },
});

const titled = (title: string) => (page: Page) => page.getByTitle(title, { exact: true }).click();

const key = (name: string) => async (page: Page) => {
  await page.keyboard.press(name);
  await page.getByRole("dialog").waitFor();
};

const TABLE = "/tables/table-5";
const atTable = (name: string, ...next: Array<(page: Page) => Promise<unknown>>): Screen => ({
  name,
  address: TABLE,
  open: async (page) => {
    for (const act of next) await act(page);
  },
});

const COUNTER: readonly Screen[] = [
  { name: "the register", address: "/manual" },
  after(
    [
      ["button", "Burgers"],
      ["button", "Burger du Comptoir"],
    ],
    "options",
  ),
  after(
    [
      ["button", "Plats"],
      ["button", "Formule"],
    ],
    "a set menu",
  ),
  after(DRINK, "a cart"),
  after(DRINK, "a discount on the order", titled("Remise")),
  after(DRINK, "a discount on a line", titled("Remise sur cet article")),
  after(DRINK, "a credit note", titled("Utiliser ou creer un avoir")),
  after(DRINK, "a customer", titled("Client")),
  after(DRINK, "a customer group", titled("Groupe client (Police, VTC...)")),
  after([...DRINK, ["button", "Envoyer à une table"]], "sending to a table"),
  after([["button", "Article libre"]], "a free item"),
  after(DRINK, "payment", key("F12")),
  after(DRINK, "payment in cash", key("F12"), key("F1")),
  after(DRINK, "payment in parts", key("F12"), key("F4")),
  after(DRINK, "payment with a voucher", key("F12"), key("F5")),
];

const ROOM: readonly Screen[] = [
  { name: "the plan", address: "/tables" },
  {
    name: "opening a table",
    address: "/tables",
    open: async (page) => {
      await page.locator("#table-table-5").click();
      await page.getByRole("dialog").waitFor();
    },
  },
  {
    name: "a table",
    address: "/tables",
    open: async (page) => {
      await page.locator("#table-table-5").click();
      await page.getByRole("dialog").getByRole("button", { name: "Ouvrir la table" }).click();
      await press(["button", "Entrées"], ["button", "Terrine"], ["button", "Envoyer en cuisine"])(page);
      await control(page, "button", "Appeler l'addition").waitFor();
    },
  },
  atTable("a cancelled item", press(["button", "Annuler un article"])),
  atTable("a table that moves", titled("Changer de table")),
  atTable("items that move", titled("Transférer des articles")),
  atTable("closing a table", titled("Fermer la table")),
  atTable("the bill of a table", press(["button", "Appeler l'addition"]), (page) => page.getByRole("dialog").waitFor()),
  { name: "tables to collect", address: "/tables/bills" },
  { name: "reservations", address: "/reservations" },
  { name: "a new reservation", address: "/reservations", open: press(["button", "Nouvelle reservation"]) },
];

checkAccessibility([
  ...COUNTER,
  { name: "the board", address: "/" },
  { name: "an order on the board", address: "/", open: press(["button", "Commande #"]) },
  { name: "history", address: "/history" },
  ...ROOM,
  ...["credits", "controls", "unpaid", "movements"].map((tab) => ({
    name: `sales ${tab}`,
    address: `/sales?tab=${tab}`,
  })),
  { name: "counting the cash", address: "/sales?tab=movements", open: press(["button", "Compter la caisse"]) },
  { name: "cash reports", address: "/cash-reports" },
]);
