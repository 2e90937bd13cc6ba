import { act, cleanup, render, screen, within } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import { createOrder } from "@/core/orders/service/orderService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { kinds } from "../../../server/model";
import { gridOf, QueueDisplayPage } from "./QueueDisplayPage";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

const column = (name: string) => within(screen.getByRole("region", { name })).queryAllByRole("listitem").length;

it("catches up with what happened while its line was cut, and leaves the till's session alone", async () => {
  const { order } = await createOrder(saleOf("bistro", "Soupe"));
  const move = (status: string) => getClient().put(`/api/admin/kds/${order.id}/status`, { status });
  await move("PREPARING");
  render(<QueueDisplayPage />);
  await vi.waitFor(() => expect(column("En preparation")).toBe(1));

  await backEnd.stop();
  await backEnd.restart();
  // Before the board is back on the channel.
  await move("READY");
  await vi.waitFor(() => expect([column("En preparation"), column("Pret !")]).toEqual([0, 1]), 10_000);

  backEnd.context.sessions.closeAll(
    "bistro",
    backEnd.context.sessions.accounts.findByRef("ana@bistro.test")?.record.id ?? "",
  );
  await backEnd.restart();
  await vi.waitFor(() => expect(column("Pret !")).toBe(1));
  expect(authStore.getState().token).toBeTruthy();
});

it("leaves a number to the customer who waits for it now, whatever the hour at which numbers begin anew", async () => {
  await signIn();
  const { orders } = kinds(backEnd.context.store);

  const take = async (number: string, status: "PREPARING" | "READY", hoursAgo: number) => {
    const { order } = await createOrder(saleOf("bistro", "Soupe"));
    const createdAt = new Date(Date.now() - hoursAgo * 3_600_000).toISOString();
    orders.patch("bistro", order.id, { displayOrderNumber: number, status, createdAt });
  };

  // Nobody has handed them over.
  await take("44", "READY", 24);
  await take("44", "PREPARING", 6);
  await take("44", "PREPARING", 0);
  // Two tills that count for themselves. One may have sold before midnight.
  await take("45", "READY", 0.5);
  await take("45", "PREPARING", 0);
  render(<QueueDisplayPage />);
  const called = (name: string) =>
    within(screen.getByRole("region", { name }))
      .queryAllByText(/^4[45]$/)
      .map(({ textContent }) => textContent);

  await vi.waitFor(() => expect([called("En preparation").sort(), called("Pret !")]).toEqual([["44", "45"], ["45"]]));
});

it("says what to do where nobody has signed in", () => {
  const { token } = authStore.getState();
  authStore.setState({ token: null });
  render(<QueueDisplayPage />);
  expect(screen.queryByText("Aucune commande")).toBeNull();
  expect(screen.getByRole("link", { name: "Se connecter" }).getAttribute("href")).toBe("#/login");
  act(() => authStore.setState({ token }));
  expect(screen.queryByRole("link")).toBeNull();
});

it("has a place for every number, however many there are", () => {
  for (const count of [1, 2, 7, 13, 18, 19, 40, 90]) {
    const { columns, rows } = gridOf(count);
    expect(columns * rows).toBeGreaterThanOrEqual(count);
    expect(rows).toBeLessThanOrEqual(Math.max(5, columns));
  }
});
