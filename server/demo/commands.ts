/*
 * Lets a command-line script act on a running till over HTTP, as a signed-in member of the demo
 * restaurant. The script hands its work to a runner, which passes it the arguments, the till's
 * address and a way to print. The work signs in first; the helpers it gets back share one token
 * and ask the server afresh on each call. A failure is thrown as a sentence, which the runner
 * prints before it marks the process as failed.
 */
import type { Product } from "@/core/menu/menu";
import type { TableBill } from "@/tables/store/billData";
import type { FloorTable } from "@/tables/store/floorData";
import { orderedOptions } from "./options";
import { COMPTOIR, demoPassword } from "./signIn";

/** What plays somebody else from the command line, while the till runs. */
export interface DemoCommand {
  url: string;
  say: (line: string) => void;
}

export const plain = (text: string): string => text.trim().toLowerCase();

/** Found by its id, or by a part of its name. */
function named<T extends { id: string; name: string }>(list: readonly T[], word: string): T {
  // The exact id is tried first: "creme" would otherwise stop at "creme-brulee" wherever that dish
  // is listed earlier. Among partial matches the first in the list wins.
  const found =
    list.find(({ id }) => id === word) ?? list.find(({ id, name }) => plain(`${id} ${name}`).includes(plain(word)));

  if (!found) throw new Error(`"${word}" is not on the menu. "npm run waiter -- menu" lists the dishes.`);
  return found;
}

type Dish = Pick<Product, "id" | "name" | "optionGroups">;

/** "2xburger:saignant,s-mayo=sans sel" */
function readItem(text: string, dishes: readonly Dish[]) {
  // The example above splits into count "2", word "burger", options "saignant,s-mayo" and note
  // "sans sel"; without a count the quantity is 1.
  const [, count, word = "", options, note] = /^(?:(\d+)x)?([^:=]+)(?::([^=]*))?(?:=(.*))?$/.exec(text) ?? [];
  const { id: productId, optionGroups } = named(dishes, word);
  const items = optionGroups.flatMap((group) => group.items);
  // Options are looked up among this dish's own groups, so a word that matches none of their items
  // throws.
  const wanted = options ? options.split(",").map((option) => named(items, option)) : [];

  // `includes` compares objects, which works because `wanted` holds the very items of these
  // groups.
  return {
    productId,
    quantity: Number(count ?? 1),
    selectedOptions: orderedOptions(optionGroups, (group) => wanted.filter((item) => group.items.includes(item))),
    ...(note ? { note } : {}),
  };
}

/** Calls the running till's server as Léa. Failures are sentences that say what is wrong. */
export async function signInToDemo(url: string) {
  // Empty until the login below answers, so that request goes out without an authorization header.
  let token = "";

  const call = async <T>(method: string, path: string, body?: unknown): Promise<T> => {
    const response = await fetch(url + path, {
      method,
      headers: {
        ...(token ? { authorization: `Bearer ${token}` } : {}),
        ...(body === undefined ? {} : { "content-type": "application/json" }),
      },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    }).catch(() => {
      // fetch rejects when no answer comes; an error status resolves, and becomes a sentence
      // below.
      throw new Error(`No till answers at ${url}. Start it with "npm start", or say its PORT.`);
    });
    const answer = (await response.json()) as T & { message?: string };
    if (!response.ok) throw new Error(answer.message ?? `The server answered ${response.status}`);
    return answer;
  };

  const member = COMPTOIR.members.find(({ id }) => id === "lea");
  token = (await call<{ token: string }>("POST", "/api/auth/login", { email: member?.email, password: demoPassword() }))
    .token;

  const menu = async () => (await call<{ products: Dish[] }>("GET", `/api/menu/${COMPTOIR.id}`)).products;

  const readItems = async (texts: readonly string[]) => {
    const dishes = await menu();
    return texts.map((text) => readItem(text, dishes));
  };

  const tables = async () =>
    (await call<{ data: Array<{ tables: FloorTable[] }> }>("GET", "/api/admin/floor/rooms")).data.flatMap(
      (room) => room.tables,
    );

  const tableNamed = async (name = "") => {
    const table = (await tables()).find((each) => plain(each.name) === plain(name));
    if (!table) throw new Error(`There is no table "${name}".`);
    return table;
  };

  /** The bill that the waiters' app keeps for a table, opened where there is none. */
  const openBill = async (name: string | undefined) => {
    const { id: tableId } = await tableNamed(name);
    return (await call<{ data: { bill: TableBill } }>("POST", "/api/waiter/bills", { tableId, covers: 2 })).data.bill;
  };

  return { call, menu, readItems, tables, tableNamed, openBill };
}

/** Where the till of this machine answers. */
const tillUrl = (): string =>
  `http://${process.env.HOST && process.env.HOST !== "0.0.0.0" ? process.env.HOST : "127.0.0.1"}:${process.env.PORT || 3000}`;

/** Runs a command of the command line, and says in one line why it failed. */
export function runDemoCommand(play: (args: readonly string[], command: DemoCommand) => Promise<void>): void {
  play(process.argv.slice(2), { url: tillUrl(), say: (line) => console.log(line) }).catch((error: unknown) => {
    // Setting the exit code, rather than exiting at once, lets pending output finish.
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  });
}
