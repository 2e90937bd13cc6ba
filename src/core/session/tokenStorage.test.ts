/*
 * Checks where the token is kept when the platform has a secret store: the desktop shell's or a
 * phone's. Both are played by fakes over one map, installed as globals before the auth store is
 * used. Saving goes on in the background after the store has changed, so tests wait with `settled`
 * before they look. A restart is imitated by clearing the token in memory and hydrating again.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import type { DesktopShell, ShellConfig } from "@/core/platform/desktopShell";
import { authStore } from "./authStore";
import { hydrateAuthFromDesktopShell, hydrateAuthFromNative } from "./tokenStorage";

const USER = { id: "u1", email: "ana@bistro.test", name: "Ana", role: "ADMIN" as const, restaurantId: "bistro" };
const kept = new Map<string, string>();

beforeEach(() => {
  kept.clear();
  authStore.setState({ token: null, user: null });
  notifStore.setState({ notifs: [] });
});
afterEach(() => {
  vi.useRealTimers();
  globalThis.varnoNative = undefined;
  globalThis.varnoShell = undefined;
});

/** The state after the slow stores have finished. */
const settled = () => new Promise((resolve) => setTimeout(resolve, 20));

describe("in the desktop shell", () => {
  let config: ShellConfig;

  const openShell = (options: { available?: boolean; config?: ShellConfig } = {}) => {
    config = options.config ?? {};
    globalThis.varnoShell = {
      config: { read: async () => config, write: async (next) => void (config = next) },
      secret: {
        // Asked anew on each call, so one option decides for the whole test.
        isAvailable: async () => options.available ?? true,
        has: async (key) => kept.has(key),
        get: async (key) => kept.get(key) ?? null,
        // `Map.set` returns the map, so `ok` is true once the key is in it.
        set: async (key, value) => ({ ok: kept.set(key, value).has(key) }),
        delete: async (key) => kept.delete(key),
      },
    } satisfies DesktopShell;
  };

  it("keeps the token in the secret store only, through a restart and until the logout", async () => {
    openShell();
    authStore.getState().setAuth("first", USER, "http://server");
    // Follows at once, while the first save may still be running; the later token has to be the
    // one that stays.
    authStore.getState().setToken("second");
    await settled();
    expect([kept.get("caisse_token"), localStorage.getItem("caisse_token"), config.apiUrl]).toEqual([
      "second",
      null,
      "http://server",
    ]);
    authStore.setState({ token: null });
    await hydrateAuthFromDesktopShell();
    expect(authStore.getState().token).toBe("second");
    // A save that has only begun must not outlive the logout.
    authStore.getState().setToken("third");
    authStore.getState().logout();
    await settled();
    expect(kept.size).toBe(0);
    expect(notifStore.getState().notifs).toEqual([]);
  });

  it("moves the token of an older shell out of its readable configuration", async () => {
    openShell({ config: { token: "old", printerCaisse: "tcp://p" } });
    await hydrateAuthFromDesktopShell();
    // The token left the configuration only after the store had accepted it, and the printer's
    // setting was written back unchanged.
    expect([authStore.getState().token, kept.get("caisse_token"), config]).toEqual([
      "old",
      "old",
      { printerCaisse: "tcp://p" },
    ]);
  });

  it("says so when the next start will ask for the sign-in again", async () => {
    openShell({ available: false });
    authStore.getState().setAuth("token", USER, "");
    await settled();
    expect(notifStore.getState().notifs.map((notif) => notif.message)).toEqual([
      "Coffre securise indisponible : la session sera redemandee au redemarrage.",
    ]);
    // Even without a secret store the token must not fall back to readable local storage; it lives
    // in memory until the restart.
    expect(localStorage.getItem("caisse_token")).toBeNull();
  });
});

describe("on a phone", () => {
  // `available` is called at each request, so a test can let the storage wake up late; `readBack`
  // can falsify what is read.
  const openPhone = (available: () => boolean, readBack = (value: string | undefined) => value) => {
    globalThis.varnoNative = {
      isNative: () => true,
      getPlatform: () => "ios",
      plugins: {
        KeloSecureStorage: {
          isAvailable: async () => ({ available: available() }),
          set: async ({ key, value }) => ({ ok: kept.set(key, value).has(key) }),
          get: async ({ key }) => ({ value: readBack(kept.get(key)) ?? null }),
          remove: async ({ key }) => kept.delete(key),
        },
      },
    };
  };

  it("takes the token out of local storage once it was read back", async () => {
    openPhone(() => true);
    authStore.getState().setAuth("token", USER, "");
    // The local copy stays until the secure one has been compared with it, so a crash in between
    // does not cost the session.
    expect(localStorage.getItem("caisse_token")).toBe("token");
    await settled();
    expect([kept.get("caisse_token"), localStorage.getItem("caisse_token")]).toEqual(["token", null]);
    authStore.setState({ token: null });
    await hydrateAuthFromNative();
    expect(authStore.getState().token).toBe("token");
    // The write reports success but another value comes back, so the local copy has to remain.
    openPhone(
      () => true,
      () => "something else",
    );
    authStore.getState().setToken("renewed");
    await settled();
    expect(localStorage.getItem("caisse_token")).toBe("renewed");
  });

  it("waits for a storage that wakes up late, and does without one that never does", async () => {
    vi.useFakeTimers();
    kept.set("caisse_token", "kept");
    let tries = 0;
    // Counts the requests: the first five get false, the sixth true.
    openPhone(() => (tries += 1) === 6);
    const late = hydrateAuthFromNative();
    // The hydration is started first and awaited last. Awaiting it before the fake time moves on
    // would hang, since its pauses would not end.
    await vi.advanceTimersByTimeAsync(5400);
    await late;
    expect(authStore.getState().token).toBe("kept");
    localStorage.setItem("caisse_token", "local");
    openPhone(() => false);
    const never = hydrateAuthFromNative();
    await vi.advanceTimersByTimeAsync(5400);
    await never;
    // The local token serves the session and stays in place, as no secure copy could be made; the
    // one in the vault is not read.
    expect([authStore.getState().token, localStorage.getItem("caisse_token")]).toEqual(["local", "local"]);
  });
});
