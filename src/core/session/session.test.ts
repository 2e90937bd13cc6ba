/*
 * Runs the session code against a test back end whose clock and answers the tests control. Signing
 * in goes through the real login call and then the auth store, which swaps the stored data when
 * the restaurant changes; later groups cover the account's details, the renewal and refusal of
 * tokens, and several windows over one local storage. The back end and its members are shared by
 * all the tests, so a test that disables an account has to enable it again. Clock, held answers,
 * cart probe, auth state and toasts are set back before each test.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { getClient, setCartProbe } from "@/core/http/client";
import { notifStore } from "@/core/notify/notifStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { openWindow, type TillWindow } from "@/core/testing/tillWindow";
import {
  fetchCurrentUser,
  fetchRestaurantInfo,
  loginWithPassword,
  requestPasswordReset,
  updateRestaurantInfo,
} from "./accountService";
import { authStore } from "./authStore";
import { onLogout, onRestaurantReload, RESTAURANT_SCOPED_KEYS, SESSION_RESET_KEYS } from "./restaurantSession";
import type { User } from "./user";

let backEnd: BackEnd;
/**
 * The back end reads this through a closure, so assigning a later date ages the tokens already
 * given out.
 */
let clock = new Date("2026-03-02T10:00:00Z");
/** Answers wait here until the test lets them go. */
let released: Promise<void> = Promise.resolve();
/**
 * Paths of the answers that are ready to leave, noted before they wait, so that a test can tell a
 * decided answer from a call still on its way.
 */
const answers: string[] = [];

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    now: () => clock,
    // The hook hands back the promise that `released` holds at that moment. Replacing the variable
    // later frees new answers only; one already held waits for its own promise.
    extend: (app) => void app.addHook("onSend", ({ url }) => (answers.push(url), released)),
  });
  backEnd.addMember("bistro", "ana@bistro.test");
  backEnd.addMember("bistro", "leo@bistro.test", "CASHIER");
  backEnd.addMember("creperie", "yann@creperie.test");
});
afterAll(() => backEnd.dispose());

beforeEach(() => {
  clock = new Date("2026-03-02T10:00:00Z");
  released = Promise.resolve();
  setCartProbe(() => false);
  authStore.setState({ token: null, user: null, apiUrl: "", restaurantInfo: null });
  notifStore.setState({ notifs: [] });
});

/** On the page's own origin, as a fresh till does. */
async function signIn(email: string) {
  const { token, user } = await loginWithPassword("", email, PASSWORD);
  authStore.getState().setAuth(token, user, "");
  return user;
}

const toasts = () => notifStore.getState().notifs.map((notif) => notif.message);
/**
 * Turns a refused call into its status, so that tests can compare it. A failure without a response
 * gives `undefined`, which matches no expected status.
 */
const statusOf = (call: Promise<unknown>) =>
  call.then(
    () => 200,
    (error: { response?: { status: number } }) => error.response?.status,
  );

const everythingStored = () =>
  Object.fromEntries(Object.keys(localStorage).map((key) => [key, localStorage.getItem(key)]));

describe("several restaurants on one device", () => {
  it("gives each one its tables, receipt layouts and owner code back", async () => {
    await signIn("ana@bistro.test");
    for (const key of RESTAURANT_SCOPED_KEYS) localStorage.setItem(key, `bistro ${key}`);
    // These layouts mix settings of the device with those of the restaurant. Of this one, the next
    // restaurant must find 58 and 4 but not the footer.
    localStorage.setItem(
      "caisse_receipt_customization",
      JSON.stringify({ paperWidth: 58, cutFeedLines: 4, footer: "Merci" }),
    );
    localStorage.setItem("caisse_kitchen_receipt_customization", JSON.stringify({ cutFeedLines: 2, big: true }));
    localStorage.setItem("caisse_offline_queue", "[1]");
    for (const key of SESSION_RESET_KEYS) localStorage.setItem(key, "left over");
    // Taken after the two layouts were written over their placeholder values, so it holds what has
    // to come back later.
    const bistro = Object.fromEntries(RESTAURANT_SCOPED_KEYS.map((key) => [key, localStorage.getItem(key)]));

    authStore.getState().logout();
    // A logout leaves the restaurant's data where it is; it moves only when another restaurant
    // signs in. The reset keys do go at once.
    expect(everythingStored()).toMatchObject({ ...bistro, caisse_offline_queue: "[1]" });
    expect(SESSION_RESET_KEYS.filter((key) => localStorage.getItem(key) !== null)).toEqual([]);

    await signIn("yann@creperie.test");
    const creperie = Object.fromEntries(
      RESTAURANT_SCOPED_KEYS.map((key) => [key, localStorage.getItem(key)]).filter(([, value]) => value !== null),
    );

    // The paper and the cutter stay those of the device.
    expect(creperie).toEqual({
      caisse_receipt_customization: JSON.stringify({ paperWidth: 58, cutFeedLines: 4 }),
      caisse_kitchen_receipt_customization: JSON.stringify({ cutFeedLines: 2 }),
    });
    // Gives the second restaurant a value of its own, to prove at the end that its data is set
    // aside too when the first one returns.
    localStorage.setItem("caisse_owner_access_pin_hash", "creperie code");

    // Straight over, without a logout in between.
    await signIn("ana@bistro.test");
    expect(everythingStored()).toMatchObject(bistro);
    // Once the data is back under its plain keys, no copy may remain under the keys that carry the
    // restaurant's id.
    expect(Object.keys(localStorage).filter((key) => key.endsWith("@restaurant:bistro"))).toEqual([]);
    await signIn("yann@creperie.test");
    expect(localStorage.getItem("caisse_owner_access_pin_hash")).toBe("creperie code");
  });

  it("resets before the storage changes hands, and reloads after, whatever one callback does", async () => {
    await signIn("ana@bistro.test");
    localStorage.setItem("caisse_table_data", "bistro tables");
    const seen: string[] = [];
    vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response());
    // Registered first on purpose: the callbacks after it must still run, and so must the change
    // of restaurant.
    onLogout(() => {
      throw new Error("broken store");
    });
    onLogout(() => void seen.push(`reset with ${localStorage.getItem("caisse_table_data")}`));
    onRestaurantReload(() => void seen.push(`reload with ${localStorage.getItem("caisse_table_data")}`));
    await signIn("leo@bistro.test");
    // A colleague of the same restaurant changes nothing for the stores, so neither kind of
    // callback runs.
    expect(seen).toEqual([]);
    await signIn("yann@creperie.test");
    // The order is the point: reset callbacks still find the old tables in storage, reload
    // callbacks run after the swap, when the new restaurant has none yet.
    expect(seen).toEqual(["reset with bistro tables", "reload with null"]);
    vi.restoreAllMocks();
  });

  it("loses nothing when the storage is nearly full", async () => {
    await signIn("ana@bistro.test");
    // With room for 60,000 characters, one copy of 50,000 fits but two do not. Writing the copy
    // while the original is still there would need 100,000 and fail.
    const tables = "T".repeat(50_000);
    localStorage.setItem("caisse_table_data", tables);
    const real = localStorage;

    const setItem = (key: string, value: string) => {
      // The old value of the key being written does not count, since the new one takes its place.
      const used = Object.keys(real).reduce(
        (sum, stored) => sum + (stored === key ? 0 : (real.getItem(stored)?.length ?? 0)),
        0,
      );

      // The same exception as a browser's full storage, thrown before anything is written, so the
      // former value stays.
      if (used + value.length > 60_000) throw new DOMException("full", "QuotaExceededError");
      real.setItem(key, value);
    };

    vi.stubGlobal("localStorage", {
      getItem: (key: string) => real.getItem(key),
      removeItem: (key: string) => real.removeItem(key),
      setItem,
    });
    await signIn("yann@creperie.test");
    await signIn("ana@bistro.test");
    vi.unstubAllGlobals();
    expect(localStorage.getItem("caisse_table_data")).toBe(tables);
  });
});

describe("the account", () => {
  it("keeps the restaurant's identity between colleagues, and drops it for another restaurant", async () => {
    await signIn("ana@bistro.test");
    const info = await updateRestaurantInfo({
      name: "Bistro",
      address: "1 rue",
      phone: "01",
      siret: null,
      tvaNumber: null,
    });

    authStore.getState().setRestaurantInfo(info);
    await signIn("leo@bistro.test");
    expect(authStore.getState().restaurantInfo).toEqual(await fetchRestaurantInfo());
    // Leo was added as a cashier: he may read the restaurant's details but not change them.
    await expect(updateRestaurantInfo({ ...info, name: "Chez Léo" })).rejects.toMatchObject({
      response: { status: 403 },
    });
    await signIn("yann@creperie.test");
    expect(authStore.getState().restaurantInfo).toBeNull();
  });

  it("applies a late answer about the account only while the same person is signed in, and never an older token", async () => {
    await signIn("ana@bistro.test");
    const ana = await fetchCurrentUser();
    // Stands for a renewal that happens between the question about the account and its answer.
    // Applying the answer may change the name but must leave this token alone.
    authStore.getState().setToken("a token renewed in the meantime");
    expect(authStore.getState().refreshUser({ ...ana, name: "Ana B." })).toBe(true);
    expect(authStore.getState()).toMatchObject({ token: "a token renewed in the meantime", user: { name: "Ana B." } });

    const leo = await signIn("leo@bistro.test");
    // Ana's answer comes when Leo is signed in: it is turned down, and `false` tells the caller
    // so.
    expect(authStore.getState().refreshUser(ana)).toBe(false);
    expect(authStore.getState().user).toEqual(leo);
  });

  it("gives the same answer about a forgotten password whether the address is known or not", async () => {
    const known = await requestPasswordReset("", "ana@bistro.test");
    expect(await requestPasswordReset("", "nobody@nowhere.test")).toBe(known);
  });
});

describe("the token", () => {
  // Old enough for the back end to send a new token, yet far from the 100 days after which the
  // tests below expect a refusal.
  const EIGHT_DAYS = 8 * 86_400_000;

  it("is renewed once by a burst of calls, also on the page's own origin", async () => {
    await signIn("ana@bistro.test");
    const first = authStore.getState().token;
    clock = new Date(clock.getTime() + EIGHT_DAYS);
    // The listener hears every change of the store, so a length of one means that three answers
    // together caused a single write.
    const taken: unknown[] = [];
    const stop = authStore.subscribe(({ token }) => taken.push(token));
    await Promise.all([fetchCurrentUser(), fetchCurrentUser(), fetchCurrentUser()]);
    stop();
    expect(taken).toHaveLength(1);
    expect(authStore.getState().token).not.toBe(first);
    expect(localStorage.getItem("caisse_token")).toBe(authStore.getState().token);
    expect((await fetchCurrentUser()).email).toBe("ana@bistro.test");
  });

  it("does not end somebody's session for a refusal that answers an older one", async () => {
    await signIn("ana@bistro.test");
    const ana = authStore.getState().user;
    let letGo = () => {};
    // From here on answers are held until `letGo` is called.
    released = new Promise((resolve) => {
      letGo = resolve;
    });
    // Ends Ana's session on the server only; the till still sends her token and will be refused.
    backEnd.context.sessions.closeAll("bistro", ana?.id ?? "");
    // Without this, an earlier call to the same path could satisfy the wait below before the
    // refusal exists.
    answers.length = 0;
    const late = statusOf(fetchCurrentUser());
    // Its refusal is on the way.
    await vi.waitUntil(() => answers.includes("/api/auth/me"), { timeout: 30_000 });
    // Leo's sign-in must get through while Ana's refusal is still held by the earlier promise.
    released = Promise.resolve();
    await signIn("leo@bistro.test");
    // The refusal now arrives in Leo's session. The caller still gets its 401, but nobody is
    // signed out and no toast appears.
    letGo();
    expect(await late).toBe(401);
    expect(authStore.getState().user?.email).toBe("leo@bistro.test");
    expect(toasts()).toEqual([]);
  });

  it.each([
    ["expired, nothing in the cart", { days: 100 }, false, false, "Session expirée. Merci de vous reconnecter."],
    [
      "expired in the middle of a sale",
      { days: 100 },
      true,
      true,
      "Session expirée : terminez ou videz le panier, puis reconnectez-vous.",
    ],
    [
      "of a disabled account, even in a sale",
      { active: false },
      true,
      false,
      "Votre session a ete revoquee. Merci de vous reconnecter.",
    ],
  ])("%s", async (_, change: { days?: number; active?: boolean }, isSelling, staysSignedIn, toast) => {
    // A row without `days` leaves the clock alone, so the disabled account is refused for its
    // state and not for its age.
    const user = await signIn("ana@bistro.test");
    setCartProbe(() => isSelling);
    clock = new Date(clock.getTime() + (change.days ?? 0) * 86_400_000);
    if (change.active === false) backEnd.context.sessions.accounts.patch("bistro", user.id, { active: false });
    expect(await statusOf(fetchCurrentUser())).toBe(401);
    // The second refusal must add no second toast, whether the user is still signed in or already
    // out.
    expect(await statusOf(fetchCurrentUser())).toBe(401);
    expect(authStore.getState().user !== null).toBe(staysSignedIn);
    expect(toasts()).toEqual([toast]);
    backEnd.context.sessions.accounts.patch("bistro", user.id, { active: true });
  });

  it("survives a wrong PIN without alarming anybody", async () => {
    backEnd.knowAdditions();
    const { id } = await signIn("ana@bistro.test");
    // Each wrong PIN is a refused call too, but it says nothing about the session, so even seven
    // in a row must not end it.
    for (let tries = 0; tries < 7; tries += 1)
      await statusOf(getClient().post("/api/auth/pin-login", { userId: id, pin: "0000" }));
    expect(authStore.getState().user?.id).toBe(id);
    expect(toasts()).toEqual([]);
  });
});

describe("two windows of one browser", () => {
  // The pair that a reload would start from. With no stored user, the parsed `null` gives
  // `undefined` for the email, hence `[null, undefined]` after a logout.
  const kept = () => [
    localStorage.getItem("caisse_token"),
    JSON.parse(localStorage.getItem("caisse_user") ?? "null")?.email,
  ];

  let windows: TillWindow[] = [];

  const open = async () => {
    const window = await openWindow();
    windows.push(window);
    return window;
  };

  afterEach(() => {
    for (const window of windows) window.close();
    windows = [];
    vi.unstubAllGlobals();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it("keep a colleague's session as it is when the older one is renewed or brought up to date", async () => {
    const board = await open();
    await board.signIn("ana@bistro.test");
    const ana = board.auth.getState().user as User;
    const till = await open();
    await till.signIn("leo@bistro.test");
    const before = kept();
    expect(before).toEqual([till.auth.getState().token, "leo@bistro.test"]);

    // The device's stored session now belongs to Leo. Ana's window may renew its own token in
    // memory but must not write it over his.
    board.auth.getState().setToken("a renewed token of the owner's");
    expect(board.auth.getState()).toMatchObject({
      token: "a renewed token of the owner's",
      user: { email: "ana@bistro.test" },
    });
    expect(board.auth.getState().refreshUser({ ...ana, name: "Ana B." })).toBe(true);
    expect([kept(), board.auth.getState().user?.name]).toEqual([before, "Ana B."]);
    // Nor does it come back once somebody has signed the device out.
    till.auth.getState().logout();
    board.auth.getState().setToken("another renewed token");
    expect(kept()).toEqual([null, undefined]);
  });

  it("hear of each write by itself, and never take the token of a colleague who signs in next door", async () => {
    const till = await open();
    await till.signIn("leo@bistro.test");
    const own = till.auth.getState().token;
    const other = await open();
    const real = localStorage;

    // A browser tells the other windows about a write, not the one that made it. These windows
    // share one page, so the event is raised by hand after each write. Between two writes of a
    // sign-in, the stored token and the stored user may belong to different people.
    const setItem = (key: string, newValue: string) => {
      real.setItem(key, newValue);
      globalThis.dispatchEvent(Object.assign(new Event("storage"), { key, newValue }));
    };

    vi.stubGlobal("localStorage", {
      getItem: (key: string) => real.getItem(key),
      removeItem: (key: string) => real.removeItem(key),
      setItem,
    });
    await other.signIn("ana@bistro.test");
    expect(till.auth.getState()).toMatchObject({ token: own, user: { email: "leo@bistro.test" } });
    // Now it is the same person next door, so the newer token is taken over.
    await other.signIn("leo@bistro.test");
    expect(till.auth.getState().token).toBe(other.auth.getState().token);
  });

  it("go on with each other's renewals, and with the colleague where their own session is over", async () => {
    const reload = vi.spyOn(globalThis.location, "reload").mockImplementation(() => undefined);
    const sleeping = await open();
    await sleeping.signIn("ana@bistro.test");
    const own = sleeping.auth.getState().user as User;
    const till = await open();
    till.auth.getState().setToken("renewed in the other window");
    // The event carries no value, so the new token can only come from the storage itself.
    globalThis.dispatchEvent(Object.assign(new Event("storage"), { key: "caisse_token" }));
    expect(sleeping.auth.getState().token).toBe("renewed in the other window");

    // It slept through that, and the server takes the old token no more.
    sleeping.auth.setState({ token: "the former token" });
    expect(await statusOf(sleeping.ask())).toBe(401);
    // A refusal of an outdated token is no end of session: the window takes up the stored token
    // instead, without a toast.
    expect([sleeping.auth.getState().token, sleeping.toasts()]).toEqual(["renewed in the other window", []]);

    await till.signIn("leo@bistro.test");
    localStorage.setItem("caisse_cart", "[]");
    // Leo's session and the cart. The window whose own session is over must leave all of it
    // untouched.
    const before = everythingStored();
    // A guest pays at a table there, and then whoever is here reads what became of it.
    let isPaying = true;
    sleeping.setPaymentProbe(() => isPaying);
    // Only these two are faked, so that the delay before the reload can be moved by hand.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });

    // In the first round a payment is running, and 5000 ms bring no reload. It is then over, so
    // the second refusal leads to exactly one. Until the page reloads, the window keeps its own
    // user.
    for (const reloads of [0, 1]) {
      expect(await statusOf(sleeping.ask())).toBe(401);
      expect(reload).not.toHaveBeenCalled();
      vi.advanceTimersByTime(5000);
      expect([everythingStored(), reload.mock.calls.length, sleeping.auth.getState().user?.id]).toEqual([
        before,
        reloads,
        own.id,
      ]);
      isPaying = false;
    }

    // Leo's session has come through the other window's refusals unharmed.
    expect(await statusOf(till.ask())).toBe(200);
  });
});
