/*
 * Covers signing in, renewing a token, holding back guesses, reports from tills and the end of
 * sessions, over HTTP against one server. Its accounts live in a restaurant called "bistro". The
 * clock only moves forward and is never put back, so each case starts at the time where the one
 * before stopped.
 */
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { digestSecret } from "../../kernel/secrets";
import { startTestServer, type TestServer } from "../../testing/testServer";

let server: TestServer;
let clock = new Date("2026-03-02T10:00:00Z");

beforeAll(async () => {
  server = await startTestServer({ now: () => clock });
  const { accounts } = server.context.sessions;
  // The password has a space on either side on purpose: the sign-in tests tell from it whether
  // passwords are trimmed.
  const member = {
    name: null,
    role: "CASHIER" as const,
    active: true,
    passwordDigest: digestSecret(" secret "),
    createdAt: clock.toISOString(),
  };

  // Stored in mixed case, while the tests sign in with other spellings.
  accounts.create("bistro", { ...member, email: "Ana@Bistro.test" });
  accounts.create("bistro", { ...member, email: "left@bistro.test", active: false });
  // May sign in from the till "caisse-bar" and from no other.
  accounts.create("bistro", { ...member, email: "bar@bistro.test", allowedDeviceIds: ["caisse-bar"] });
});
afterAll(() => server.dispose());

/**
 * Returns the status even for a refusal, so that cases can compare refusals instead of catching
 * errors.
 */
async function signIn(email: string, password: string, deviceId?: string) {
  const response = await fetch(`${server.url}/api/auth/login`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ email, password, deviceId, clientApp: "caisse-app" }),
  });

  return {
    status: response.status,
    retryAfter: response.headers.get("retry-after"),
    body: (await response.json()) as Record<string, unknown>,
  };
}

it("opens a session for the right person on the right till", async () => {
  // Spaces and capitals in the address are forgiven. Those in the password are not: "secret"
  // without its spaces is refused below.
  const { body } = await signIn(" ana@bistro.TEST ", " secret ");
  expect(body.user).toMatchObject({ email: "Ana@Bistro.test", restaurantId: "bistro", role: "CASHIER" });
  expect(JSON.stringify(body)).not.toContain("scrypt");
  const me = await fetch(`${server.url}/api/auth/me`, { headers: { authorization: `Bearer ${String(body.token)}` } });
  expect(await me.json()).toEqual({ user: body.user });

  const statuses = [
    await signIn("ana@bistro.test", "secret"),
    await signIn("left@bistro.test", " secret "),
    await signIn("bar@bistro.test", " secret ", "caisse-1"),
    await signIn("bar@bistro.test", " secret ", "caisse-bar"),
  ];

  // In order: a wrong password, a member who left, the right person on the wrong till, and the
  // same person on the right one.
  expect(statuses.map(({ status }) => status)).toEqual([401, 403, 403, 200]);
  const unknown = await signIn("nobody@bistro.test", "secret");
  // An unknown address gets the very answer of a wrong password, so the answer does not tell which
  // addresses have an account.
  expect([unknown.status, unknown.body]).toEqual([401, statuses[0]?.body]);
});

it("renews a session once for all the calls that still carry its old token", async () => {
  const { token } = (await signIn("ana@bistro.test", " secret ")).body as { token: string };
  // Gives the new token from the answer's header, or null when the server saw no need to renew.
  const renewal = async (carried: string) =>
    (await fetch(`${server.url}/api/auth/me`, { headers: { authorization: `Bearer ${carried}` } })).headers.get(
      "x-renewed-token",
    );

  expect(await renewal(token)).toBeNull();
  // Eight days, long enough for a token to be due for renewal; a fresh one, as checked just above,
  // is not.
  const week = 8 * 86_400_000;
  clock = new Date(clock.getTime() + week);
  const renewed = await Promise.all([renewal(token), renewal(token), renewal(token)]);
  // Three calls at once with the old token must end up with one and the same new token.
  expect(new Set(renewed).size).toBe(1);
  expect(await renewal(renewed[0] ?? "")).toBeNull();
  // A window that slept through it is not handed a token that is old itself.
  clock = new Date(clock.getTime() + week);
  // The first token is now sixteen days old and its replacement eight, so the replacement would
  // itself be due. A third token is handed out instead.
  const later = await renewal(token);
  expect(renewed).not.toContain(later);
  expect(await renewal(later ?? "")).toBeNull();
});

it("holds back whoever guesses, for that address only, and lets the owner in after a while", async () => {
  // Six guesses use up the tries of this address.
  for (let tries = 0; tries < 6; tries += 1) await signIn("ana@bistro.test", "guess");
  // The right password is held back too, and writing the address in capitals does not get round
  // the count.
  const refused = await signIn("ANA@bistro.test", " secret ");
  expect([refused.status, Number(refused.retryAfter)]).toEqual([429, 300]);
  // Another address from the same machine still gets in.
  expect((await signIn("bar@bistro.test", " secret ", "caisse-bar")).status).toBe(200);
  // One second more than the 300 announced.
  clock = new Date(clock.getTime() + 301_000);
  expect((await signIn("ana@bistro.test", " secret ")).status).toBe(200);
});

it("takes a till's report without a session, on one line of the console, and lets no stranger fill it", async () => {
  // Records the warnings and keeps them out of the test's own output.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const response = await fetch(`${server.url}/api/client-errors`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ context: "A:b", message: "first\nsecond", ts: 1 }),
  });

  expect(response.status).toBe(200);
  // The line break arrives escaped, as a backslash and an n, so one report cannot pass for two
  // lines.
  expect(warn.mock.calls).toEqual([['Till: "A:b" "first\\nsecond"']]);
  const report = {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ context: "A:b", message: "again" }),
  };
  const forgotten = { ...report, body: JSON.stringify({ email: "a@b.example" }) };
  // Fifty reports and fifty forgotten passwords, alternating. With the report above that makes 101
  // calls, of which fewer than 63 may reach the console.
  await Promise.all(
    Array.from({ length: 100 }, (_, index) =>
      index % 2
        ? fetch(`${server.url}/api/client-errors`, report)
        : fetch(`${server.url}/api/auth/forgot-password`, forgotten),
    ),
  );
  // A minute may end in between.
  expect(warn.mock.calls.length).toBeLessThan(63);
  warn.mockRestore();
});

it("forgets sessions that have run out, and no other", async () => {
  // Counts the stored rows directly, since a session that has run out could not be seen through
  // the routes.
  const sessions = () =>
    Number(
      (
        server.context.store.db.prepare("SELECT COUNT(*) AS n FROM records WHERE kind = 'session'").get() as {
          n: number;
        }
      ).n,
    );
  const { token } = (await signIn("ana@bistro.test", " secret ")).body as { token: string };
  // 89 days after signing in, the token is still read, even by a restarted server.
  clock = new Date(clock.getTime() + 89 * 86_400_000);
  await server.restart();
  expect(server.context.sessions.read(token).account.email).toBe("Ana@Bistro.test");
  // 91 days after signing in, the sessions of the earlier cases and the first one of this case
  // have run out, and the restarted server no longer holds them.
  clock = new Date(clock.getTime() + 2 * 86_400_000);
  await server.restart();
  // The one that took its place when it was read.
  expect(sessions()).toBe(1);
});
