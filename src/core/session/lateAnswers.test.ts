import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { noteAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { type PendingAnswer, pendingAnswer } from "@/core/testing/pendingAnswer";
import { formulasStore } from "@/pricing/formulasStore";
import { otherTillsStore, readOtherTills } from "@/tables/otherTills/otherTills";
import { authStore } from "./authStore";

const signIn = (restaurantId: string) =>
  authStore
    .getState()
    .setAuth("token", { id: "ana", email: "ana@bistro.test", name: "Ana", role: "CASHIER", restaurantId }, "");

let answers: PendingAnswer<{ data: unknown }>[];
beforeEach(() => {
  answers = [];
  signIn("bistro");
  noteAdditions("", { additions: true });
  vi.spyOn(getClient(), "get").mockImplementation(() => {
    const answer = pendingAnswer<{ data: unknown }>();
    answers.push(answer);
    return answer.promise;
  });
});
afterEach(() => vi.restoreAllMocks());

it.each([
  {
    what: "deals",
    load: () => formulasStore.getState().load(),
    answer: (id: string) => [{ id, kind: "FIXED_PRICE" }],
    shown: () => formulasStore.getState().formulas.map(({ id }) => id),
  },
  {
    what: "tables of other tills",
    load: readOtherTills,
    answer: (tableId: string) => [{ tableId }],
    shown: () => otherTillsStore.getState().tables.map(({ tableId }) => tableId),
  },
  {
    what: "rights",
    load: () => permissionsStore.getState().load(),
    answer: (mine: string) => ({ mine: [mine] }),
    shown: () => permissionsStore.getState().mine,
  },
])(
  "keeps the present $what when an older answer comes late, or one for another restaurant",
  async ({ load, answer, shown }) => {
    const give = (index: number, name: string) => answers[index]?.resolve({ data: { data: answer(name) } });
    const [first, second] = [load(), load()];
    await vi.waitFor(() => expect(answers).toHaveLength(2));
    give(1, "refund");
    await second;
    give(0, "void_item");
    await first;
    expect(shown()).toEqual(["refund"]);

    const third = load();
    await vi.waitFor(() => expect(answers).toHaveLength(3));
    signIn("brasserie");
    give(2, "void_item");
    await third;
    expect(shown() ?? []).not.toContain("void_item");
  },
);
