import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import "fake-indexeddb/auto";
import { addCashMovement, closeCashSession, openCashSession, listCashClosures } from "@/core/cash/cashService";
import { fetchOpenTills } from "@/core/cash/openTills";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { goOnWithAll } from "@/core/connection/networkRecovery";
import { getClient } from "@/core/http/client";
import { wait } from "@/core/lib/wait";
import { createOrder } from "@/core/orders/service/orderService";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { saleOf } from "@/core/testing/tillWindow";
import { formatMoney } from "@/i18n";
import type { DeviceRecord } from "../../../server/model/devices";
import { forgetMoneyInHand, keepReceived } from "../collect/inHand/moneyInHand";
import { cashSessionStore } from "../session/cashSessionStore";
import { ZReportModal } from "./ZReportModal";

let backEnd: BackEnd;
/** The server hears nobody, and nobody is told. */
let isStalled = false;
const onClose = vi.fn();
const press = async (name: string) => void fireEvent.click(await screen.findByRole("button", { name }));
const till = () => cashSessionStore.getState();

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => {
      app.addHook("onRequest", async () => {
        while (isStalled) await wait(50);
      });
    },
  });
  backEnd.addMember("bistro", "ana@bistro.test");
  backEnd.addMember("bistro", "leo@bistro.test", "CASHIER");
});
afterAll(() => backEnd.dispose());
beforeEach(async () => {
  await signIn();
  staffLockStore.setState({ locked: false });
  onClose.mockClear();
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
});

it("closes once although the answer was lost, shows the report and hands the till over", async () => {
  backEnd.knowAdditions();
  await till().openSession(150);
  render(<ZReportModal onClose={onClose} />);
  for (const key of ["1", "2", ".", "5", "0", "7"]) await press(key);
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/cash/close");
  await press("Cloturer la caisse");
  expect((await screen.findByRole("alert")).textContent).toBe("Erreur lors de la cloture");
  expect(till().session?.isOpen).toBe(true);

  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/grand-total");
  await press("Cloturer la caisse");
  await screen.findByText("Rapport Z — Clôture");
  expect(screen.getByText("Ecart de caisse").parentElement?.textContent).toContain("-137.50 €");
  expect((await screen.findByRole("alert")).textContent).toMatch(/^Cloture effectuee/);
  expect(await listCashClosures("SESSION")).toHaveLength(1);

  fireEvent.click(screen.getAllByRole("button", { name: "Fermer" })[0] as HTMLElement);
  expect([onClose.mock.calls.length, staffLockStore.getState().locked, till().zClosingShown]).toEqual([1, true, true]);
  cleanup();
  expect(till().zClosingShown).toBe(false);
});

it("brings the Z of a closing whose answer was lost, though the till has heard meanwhile that it went through", async () => {
  await till().openSession(150);
  const openedAt = till().session?.openedAt;
  render(<ZReportModal onClose={onClose} />);
  for (const key of ["1", "4", "0"]) await press(key);
  let isGone = false;
  backEnd.faults.dropAnswer = ({ url }) => (isGone ||= url.endsWith("/cash/close"));
  await press("Cloturer la caisse");
  await screen.findByText("Erreur lors de la cloture");
  backEnd.faults.dropAnswer = () => false;
  // As soon as the network is back.
  expect(await act(() => till().syncCurrentSession())).toBeNull();
  await press("Cloturer la caisse");
  expect((await screen.findByText("Ecart de caisse")).parentElement?.textContent).toContain("-10.00 €");
  expect((await listCashClosures("SESSION")).filter((closing) => closing.openedAt === openedAt)).toHaveLength(1);
});

it("has what was sold without the server in its Z, though it is closed the moment the server is back", async () => {
  await till().openSession(100);
  await backEnd.stop();
  const { addToOfflineQueue } = ConnectionStore.getState();
  for (const dish of ["Menu", "Soupe", "Tarte"]) addToOfflineQueue(saleOf("bistro", dish), "CASH");
  await addCashMovement({ type: "OUT", amount: 10, reason: "Fournitures" });
  // No server takes this one.
  addToOfflineQueue({ ...saleOf("bistro", "Livraison"), serviceMode: "DELIVERY" }, "CASH");
  render(<ZReportModal onClose={onClose} />);
  await press("Cloturer la caisse");
  expect((await screen.findByRole("alert")).textContent).toMatch(
    /^Erreur lors de la cloture : le serveur ne répond pas/,
  );

  await backEnd.restart();
  await press("Cloturer la caisse");
  await screen.findByText(/^1 opération\(s\) de cette caisse ne sont pas encore au serveur/, {}, { timeout: 15_000 });
  expect(till().session?.isOpen).toBe(true);
  await press("Cloturer la caisse");
  // 100, three dishes for 4.50, less 10.
  expect((await screen.findByText("Especes attendues", {}, { timeout: 15_000 })).parentElement?.textContent).toContain(
    "103.50 €",
  );
  ConnectionStore.setState({ rejectedOfflineOrders: [] });
});

it("says at once what friends have paid of an order, which no Z has yet", async () => {
  await till().openSession(100);
  const { order } = await createOrder(saleOf("bistro", "Menu"));
  keepReceived(order.id, [{ method: "CASH", amount: 2.3 }]);
  render(<ZReportModal onClose={onClose} />);
  await press("Cloturer la caisse");
  // Nobody sends it: there is nothing to wait for.
  const told = `Reçu sans être encaissé : #${order.displayOrderNumber} (${formatMoney(2.3)}).`;
  expect((await screen.findByRole("alert")).textContent).toContain(told);
  expect(till().session?.isOpen).toBe(true);
  await press("Cloturer la caisse");
  await screen.findByText("Rapport Z — Clôture");
  forgetMoneyInHand(order.id);
});

it("says at once that nobody answers, in a network that only lets everybody wait", async () => {
  await till().openSession(100);
  render(<ZReportModal onClose={onClose} />);
  await screen.findByText("Saisissez le fond de caisse compte en fermeture");
  isStalled = true;
  ConnectionStore.getState().addToOfflineQueue(saleOf("bistro", "Menu"), "CASH");
  await press("Cloturer la caisse");
  await screen.findByText(/le serveur ne répond pas/, {}, { timeout: 5000 });
  // Known by now.
  await press("Cloturer la caisse");
  await screen.findByText(/le serveur ne répond pas/, {}, { timeout: 300 });
  isStalled = false;
  await goOnWithAll();
  await till().closeSession(100);
}, 60_000);

it("leads from the figures so far back to the count, which stays", async () => {
  await till().openSession(100);
  render(<ZReportModal onClose={onClose} />);
  for (const key of ["8", "5"]) await press(key);
  await press("Voir rapport X");
  await screen.findByText("Rapport X (en cours)");
  fireEvent.keyDown(document, { key: "Escape" });
  expect((await screen.findByRole("status")).textContent).toBe("85 €");
  expect(onClose).not.toHaveBeenCalled();
  await till().closeSession(100);
});

it("tells a till without a session, and finds the one that only the server knows", async () => {
  render(<ZReportModal onClose={onClose} />);
  await screen.findByText("Aucune session de caisse ouverte");
  cleanup();
  await till().openSession(100);
  till().clearSession();
  render(<ZReportModal onClose={onClose} />);
  await screen.findByText("Saisissez le fond de caisse compte en fermeture");
  await press("Annuler");
  expect(staffLockStore.getState().locked).toBe(false);
  await till().closeSession(100);
});

it("counts what is typed, on the pad and on a keyboard, and offers no usual float: no Z is ever corrected", async () => {
  await till().openSession(150);
  render(<ZReportModal onClose={onClose} />);
  const typeOnPad = async (key: string) => press(key);
  const typeOnKeyboard = async (key: string) => void fireEvent.keyDown(screen.getByRole("dialog"), { key });

  for (const type of [typeOnPad, typeOnKeyboard]) {
    for (const key of "210.4") await type(key);
    // A keyboard's keys wait a moment: a scanner types too.
    await waitFor(() => expect(screen.getByRole("status").textContent).toBe("210.4 €"));
    if (type === typeOnPad) for (const _ of "210.4") await press("Effacer");
  }

  expect(screen.queryByRole("button", { name: /€/ })).toBeNull();
  await press("Cloturer la caisse");
  expect((await screen.findByText("Ecart de caisse")).parentElement?.textContent).toContain("+60.40 €");
});

it("lets a cashier look, not close", async () => {
  await signIn("leo@bistro.test");
  await till().openSession(100);
  render(<ZReportModal onClose={onClose} />);
  await screen.findByText("Cloture reservee au gerant");
  expect(screen.queryByRole("button", { name: "Cloturer la caisse" })).toBeNull();
});

it("counts the drawer of a broken till from another one, though the server keeps no list, and closes it once", async () => {
  await till().openSession(0);
  const beat = { identifier: "salle", name: "Salle", type: "CAISSE", platform: "web", appVersion: "1" };
  await getClient().post("/api/device/heartbeat", beat);
  const { openedAt } = await openCashSession(100, "salle");
  // One that is switched on closes itself.
  expect(await fetchOpenTills()).toEqual([]);
  const devices = backEnd.context.store.kind<DeviceRecord>("device");
  const { id = "" } = devices.findByRef("salle", "bistro")?.record ?? {};
  devices.patch("bistro", id, { lastHeartbeat: "2026-12-16T10:00:00.000Z" });
  render(<ZReportModal onClose={onClose} />);
  await press("Cloturer la caisse");
  await press("Compter Salle");
  for (const key of ["9", "0"]) await press(key);
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/cash/close");
  await press("Cloturer la caisse");
  expect((await screen.findByText("Ecart de caisse")).parentElement?.textContent).toContain("-10.00 €");
  expect((await listCashClosures("SESSION")).filter((closing) => closing.openedAt === openedAt)).toHaveLength(1);
  await waitFor(async () => expect(await fetchOpenTills()).toEqual([]));
});

it("goes on to the tills that were left open, and says when somebody has just counted one of them", async () => {
  backEnd.knowAdditions();
  await till().openSession(0);
  const [terrace, bar] = [await openCashSession(100, "terrasse"), await openCashSession(50, "bar")];
  render(<ZReportModal onClose={onClose} />);
  await press("Cloturer la caisse");
  await press("Compter terrasse");
  for (const key of ["9", "0"]) await press(key);
  // The answer is lost, and the same is pressed again.
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/cash/close");
  await press("Cloturer la caisse");
  await screen.findByText("Erreur lors de la cloture");
  backEnd.faults.dropAnswer = () => false;
  await press("Cloturer la caisse");
  expect((await screen.findByText("Ecart de caisse")).parentElement?.textContent).toContain("-10.00 €");
  expect(screen.queryByRole("alert")).toBeNull();

  await press("Compter bar");
  await closeCashSession({ ...bar, openingFloat: 50, closingFloat: 45 });
  await press("Cloturer la caisse");
  expect((await screen.findByRole("alert")).textContent).toMatch(
    /^Cette caisse était déjà clôturée le .+, avec 45,00\s€ comptés/,
  );
  expect(
    (await listCashClosures("SESSION")).filter(({ openedAt }) => [terrace.openedAt, bar.openedAt].includes(openedAt)),
  ).toHaveLength(2);
  fireEvent.click(screen.getAllByRole("button", { name: "Fermer" })[0] as HTMLElement);
  expect(staffLockStore.getState().locked).toBe(true);
});
