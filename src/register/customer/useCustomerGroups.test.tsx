/*
 * Runs the useCustomerGroups hook against a test back end that is stopped and started again. One
 * group is stored before signing in; the hook must give undefined while it has never been read,
 * and the group once the server answers.
 */
import { act, renderHook, waitFor } from "@testing-library/react";
import { afterAll, beforeAll, expect, it } from "vitest";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { kinds } from "../../../server/model";
import { useCustomerGroups } from "./useCustomerGroups";

let backEnd: BackEnd;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
  const group = {
    id: "police",
    name: "Police",
    discountPercent: 10,
    scope: "ALL",
    stackable: true,
    active: true,
    createdAt: new Date().toISOString(),
  } as const;

  kinds(backEnd.context.store).customerGroups.put("bistro", { ...group, categoryIds: [], productIds: [] });
  await signIn();
});
afterAll(() => backEnd.dispose());

// The two waits may take 20 seconds each, which is why the test sets its own limit of 60 seconds.
it("a register opened while the server is away offers the groups once it is back", async () => {
  await backEnd.stop();
  const { result } = renderHook(() => useCustomerGroups());
  await waitFor(() => expect(ConnectionStore.getState().isServerReachable).toBe(false), { timeout: 20_000 });
  expect(result.current).toBeUndefined();
  await backEnd.restart();
  act(() => ConnectionStore.getState().bumpMenuRefresh());
  const names = () => result.current?.map(({ name }) => name);
  await waitFor(() => expect(names()).toEqual(["Police"]), { timeout: 20_000 });

  // The page is loaded again in the next outage.
  await backEnd.stop();
  // Checked without waiting: a hook mounted during the outage must have the groups at its first
  // render.
  const reloaded = renderHook(() => useCustomerGroups());
  expect(reloaded.result.current).toEqual(result.current);
}, 60_000);
