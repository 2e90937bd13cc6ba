/*
 * Follows the deletion of an account on a server whose time is the variable `clock`, so days pass
 * by assigning to it. Lea asks, cancels and asks again, and the deletion is then run by hand on
 * either side of its date. Claire's case covers the refusals: the last owner, wrong passwords and
 * too many tries.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { COMPTOIR, demoPassword } from "../../demo/signIn";
import { kinds } from "../../model";
import { removeMember, runAccountDeletions } from "../../team/deletion";
import { demoClient } from "../../testing/demoClient";
import { startTestServer, type TestServer } from "../../testing/testServer";

const DAY = 86_400_000;
let server: TestServer;
let clock = new Date("2026-03-02T10:00:00Z");
beforeAll(async () => {
  server = await startTestServer({ now: () => clock });
});
afterAll(() => server.dispose());

const path = (what: string) => `/api/admin/account/delete-${what}`;

it("deletes an account thirty days after its owner asked for it, unless they change their mind", async () => {
  const lea = demoClient(server, "lea");
  const ask = () => lea("POST", path("request"), { password: demoPassword() });
  await ask();
  // Thirty days from 2 March, at the same hour, is 1 April.
  expect((await lea("GET", path("status"))).body.data).toEqual({
    pendingDeletionAt: "2026-03-02T10:00:00.000Z",
    effectiveAt: "2026-04-01T10:00:00.000Z",
  });
  await lea("POST", path("cancel"), {});
  expect((await lea("GET", path("status"))).body.data).toBeNull();

  await ask();
  const { accounts } = server.context.sessions;
  const { store } = server.context;
  // Calls the deletions directly and gives each step of a removal its own transaction, in place of
  // the long work that the routes register.
  const run = () =>
    runAccountDeletions(server.context, (restaurantId, member) =>
      removeMember(server.context, restaurantId, member, async (work) => store.transaction(work)),
    );
  const done = () =>
    kinds(store)
      .traces.list(COMPTOIR.id)
      .filter(({ userId }) => userId === "lea");

  // More than are renamed in one step, many of them of the same moment.
  for (let index = 0; index < 450; index++)
    kinds(store).traces.put(COMPTOIR.id, {
      id: `lea-${index}`,
      at: `2026-03-0${1 + (index % 2)}T08:00:00.000Z`,
      action: "TIP_CHANGED",
      by: "Léa",
      userId: "lea",
    });
  // 31 March, a day before the date: the run must leave Lea alone.
  clock = new Date(clock.getTime() + 29 * DAY);
  await run();
  expect(accounts.get(COMPTOIR.id, "lea").name).toBe("Léa");
  // 2 April, a day past it.
  clock = new Date(clock.getTime() + 2 * DAY);
  await run();
  const left = accounts.get(COMPTOIR.id, "lea");
  // The record itself stays, so it can still be read, but inactive, without its PIN digest and
  // with no trace of the address.
  expect([left.active, left.pinDigest, JSON.stringify(left).includes("lea@")]).toEqual([false, undefined, false]);
  // The token she signed in with is refused from now on.
  expect((await lea("GET", path("status"))).status).toBe(401);
  // More than the 450 added above, because her requests left traces too. All of them must carry
  // the one replacement name.
  expect([done().length > 450, new Set(done().map(({ by }) => by))]).toEqual([true, new Set(["Compte supprimé"])]);
});

it("asks for the password a few times only, and never lets the last owner go", async () => {
  const claire = demoClient(server, "claire");
  // The password is right here; the refusal comes from her being the last owner.
  expect(await claire("POST", path("request"), { password: demoPassword() })).toMatchObject({
    status: 409,
    body: { code: "LAST_OWNER" },
  });
  const statuses: number[] = [];
  for (let i = 0; i < 6; i++) statuses.push((await claire("POST", path("request"), { password: `guess ${i}` })).status);
  // Five wrong guesses are answered as such, and the sixth is held back.
  expect(statuses).toEqual([403, 403, 403, 403, 403, 429]);
});
