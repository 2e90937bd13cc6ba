import { fireEvent, render, screen } from "@testing-library/react";
import { afterAll, beforeAll, expect, it } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { createOrder } from "@/core/orders/service/orderService";
import { confirmCounterPayment, startCounterPayment } from "@/core/payments/counterPayments";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { businessDateOf } from "@/core/time";
import { FiscalPanel } from "./FiscalPanel";

let backEnd: BackEnd;
let now = new Date();
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ now: () => now });
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
});
afterAll(() => backEnd.dispose());

const press = async (name: string) => void fireEvent.click(await screen.findByRole("button", { name }));

it("names an order that was changed in the data file, and closes a month that is over", async () => {
  const [first, second] = [
    await createOrder(saleOf("bistro", "Soupe")),
    await createOrder(saleOf("bistro", "Tarte")),
  ].map(({ order }) => order);

  for (const order of [first, second]) {
    await startCounterPayment(order?.id ?? "");
    await confirmCounterPayment(order?.id ?? "", "CASH");
  }

  render(<FiscalPanel />);
  await press("Vérifier la chaîne de hash");
  await screen.findByText("Chaîne intègre");

  const { db } = backEnd.context.store;
  db.prepare("UPDATE records SET body = replace(body, 'Tarte', 'Tartine') WHERE kind = 'order' AND id = ?").run(
    second?.id,
  );
  await press("Vérifier la chaîne de hash");
  await screen.findByText("Chaîne corrompue");
  screen.getByText(second?.orderNumber ?? "?");

  // The panel offers the month of the device, which may be in another zone than the restaurant.
  fireEvent.change(screen.getByLabelText("Mois à clôturer"), {
    target: { value: businessDateOf(now, "Europe/Paris").slice(0, 7) },
  });
  await press("Exécuter la clôture");
  await screen.findByRole("button", { name: "Exécuter la clôture" });
  expect(notifStore.getState().notifs.at(-1)?.message).toMatch(/^Ce mois n'est pas terminé/);
  now = new Date(now.getTime() + 32 * 86_400_000);
  authStore.setState({
    token: backEnd.context.sessions.open("bistro", backEnd.context.sessions.accounts.list("bistro")[0] as never),
  });
  await press("Exécuter la clôture");
  await screen.findByText("Clotures mensuelles");
  expect(screen.getAllByText("9.00 €")).toHaveLength(2);
});
