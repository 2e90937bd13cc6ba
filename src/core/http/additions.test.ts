import { afterEach, describe, expect, it } from "vitest";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { openWindow } from "@/core/testing/tillWindow";

let backEnd: BackEnd;
afterEach(() => backEnd.dispose());

/** The till after a reload. */
async function reload() {
  const window = await openWindow();

  return {
    ...window,
    ...(await import("./additions")),
    ...(await import("./client")),
    ...(await import("./doOnce")),
    ...(await import("./writeOnce")),
    ...(await import("@/core/notify/notifStore")),
  };
}

async function signedIn(plain: boolean) {
  backEnd = await openPageOnBackEnd({ additions: !plain });
  backEnd.addMember("bistro", "ana@bistro.test");
  await (await openWindow()).signIn("ana@bistro.test");
}

const SUPPLIERS = "/api/admin/stock/suppliers";
const METRO = { name: "Metro", contactName: null, email: null, phone: null, notes: null };
type Till = Awaited<ReturnType<typeof reload>>;
const addSupplier = (till: Till) => async () =>
  (await till.getClient().post<object>(SUPPLIERS, METRO, { headers: { ours: { "idempotency-key": "one" } } })).data;
const suppliersOf = async (till: Till) => (await till.getClient().get<{ data: object[] }>(SUPPLIERS)).data.data;

function loseNextWrite() {
  let writes = 0;
  backEnd.faults.dropAnswer = ({ method }) => method === "POST" && (writes += 1) === 1;
}

describe.each([
  ["our back end", false],
  ["a plain server", true],
])("with %s", (_name, plain) => {
  it("the till knows what it has from the sign-in on, also after a reload during an outage", async () => {
    await signedIn(plain);
    await backEnd.stop();
    const till = await reload();
    expect(await till.askAdditions()).toBe(!plain);
    till.auth.setState({ token: null, apiUrl: "http://127.0.0.1:9" });
    expect(till.knowsAdditions()).toBe(false);
  });

  it("a session whose server is unheard gives up nothing before it has heard, and hears before its first call", async () => {
    await signedIn(plain);
    localStorage.removeItem("caisse_server_additions");
    await backEnd.stop();
    const till = await reload();
    await expect(till.askAdditions()).rejects.toThrow();
    expect(till.knowsAdditions()).toBe(true);
    await backEnd.restart();
    loseNextWrite();
    await till.doOnce(addSupplier(till), { attempts: 2, delayMs: () => 0 }).catch(() => undefined);
    expect([till.knowsAdditions(), (await suppliersOf(till)).length, backEnd.missed]).toEqual([!plain, 1, []]);
  });

  it("a write whose answer was lost is done once, at once and when it is resumed", async () => {
    await signedIn(plain);
    const till = await reload();
    const plan = { attempts: 2, delayMs: () => 0, read: async () => (await suppliersOf(till))[0] };
    loseNextWrite();
    await till.doOnce(addSupplier(till), plan);
    await till.doOnce(addSupplier(till), { ...plan, isResumed: true });
    const blind = await till.doOnce(addSupplier(till), { isResumed: true }).catch((error: unknown) => error);
    expect([blind instanceof till.OutcomeUnknown, (await suppliersOf(till)).length]).toEqual([plain, 1]);
  });

  it("what is booked again after a reload is compared with what was there before its first try", async () => {
    await signedIn(plain);

    const book = (till: Till) => {
      const count = async () => (await suppliersOf(till)).length;

      return till.bookOnce(SUPPLIERS, METRO, undefined, {
        before: count,
        read: async (before) => ((await count()) > before ? {} : undefined),
      });
    };

    const first = await reload();
    await book(first);
    let isCut = false;
    backEnd.faults.dropAnswer = ({ method }) => (isCut ||= method === "POST");
    await expect(book(first)).rejects.toThrow();
    backEnd.faults.dropAnswer = () => false;
    const till = await reload();
    await book(till);
    expect(await suppliersOf(till)).toHaveLength(2);
  });
});

it("what cannot be read at a plain server is not sent again until somebody has looked", async () => {
  await signedIn(true);
  const till = await reload();
  const book = () => till.bookOnce(SUPPLIERS, METRO);
  loseNextWrite();
  await expect(book()).rejects.toThrow();
  await expect(book()).rejects.toThrow(till.OutcomeUnknown);
  await expect(book()).rejects.toThrow(till.OutcomeUnknown);
  expect(await suppliersOf(till)).toHaveLength(1);
  const { notifs } = till.notifStore.getState();
  expect(notifs.map(({ action }) => action?.label)).toEqual(["J'ai vérifié"]);
  notifs[0]?.action?.run();
  await book();
  expect([(await suppliersOf(till)).length, till.notifStore.getState().notifs]).toEqual([2, []]);
});
