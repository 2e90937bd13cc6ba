import { afterEach, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import type { Order } from "@/core/orders/order";
import { authStore } from "@/core/session/authStore";
import { getTpeStatus, integratedCardStatusLabel } from "../../terminal/tpeStatus";
import { collect } from "../collect";
import type { Collection } from "../collection";
import { openChargeOf } from "../openCollections";
import { setAsideUnknownCharge, unknownChargeStore } from "./chargeCard";
import { payWithTpe } from "./payWithTpe";

type Answer = { success: boolean; transactionId?: string; errorMessage?: string; status?: string };

const collection: Collection = {
  id: "c",
  restaurantId: "r",
  collector: "test",
  work: null,
  payments: [{ order: { id: "o", totalAmount: 12.34 } as Order, method: "CARD" }],
  cardAmount: 12.34,
};
const asked: string[] = [];

/** A server whose terminal is the payment app of the tablet. */
function inApp(hasSumupAffiliateKey = true) {
  authStore.setState({ apiUrl: "http://till.test", user: { restaurantId: "r" } as never });

  getClient().send = async ({ path }) => {
    asked.push(path);
    const data = path.endsWith("/config")
      ? { provider: "sumup", sumupMode: "android_payment_switch", hasSumupAffiliateKey }
      : { affiliateKey: "key", appId: "" };

    return { data: { data }, status: 200, headers: new Headers() };
  };
}

function tablet(answer: Answer | Error, available = true) {
  const sumupPaymentSwitch = vi.fn(async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  });

  globalThis.varnoNative = {
    isNative: () => true,
    getPlatform: () => "android",
    plugins: { KeloTpe: { sumupAvailable: async () => ({ available }), sumupPaymentSwitch } },
  };
  return sumupPaymentSwitch;
}

afterEach(() => {
  globalThis.varnoNative = undefined;
  asked.length = 0;
});

it.each<[string, () => unknown, object]>([
  ["a charged card", () => tablet({ success: true, transactionId: "T1" }), { success: true, transactionId: "T1" }],
  [
    "a refusal with a reason",
    () => tablet({ success: false, errorMessage: "Code faux" }),
    { success: false, errorMessage: "Code faux" },
  ],
  ["a refusal without one", () => tablet({ success: false }), { success: false, errorMessage: "SumUp: statut refuse" }],
  [
    "a tablet without the app",
    () => tablet({ success: true }, false),
    { success: false, errorMessage: "Application SumUp introuvable sur cette tablette" },
  ],
  [
    "a browser",
    () => undefined,
    { success: false, errorMessage: "SumUp Bluetooth disponible uniquement sur tablette Android" },
  ],
])("the payment app: %s", async (_name, device, expected) => {
  inApp();
  device();
  expect(await payWithTpe(collection)).toMatchObject(expected);
  // What a card has paid waits for its booking.
  expect(openChargeOf("o")?.step).toBe("transactionId" in expected ? "charged" : undefined);
});

it("the payment app is not asked without its key", async () => {
  inApp(false);
  const app = tablet({ success: true, transactionId: "T1" });
  expect(await payWithTpe(collection)).toMatchObject({ success: false, errorMessage: "Affiliate Key SumUp manquante" });
  expect(app).not.toHaveBeenCalled();
});

it.each<[string, Answer | Error]>([
  ["said that it charged the card, without a code", { success: true }],
  ["crashed", new Error("app closed")],
])("an app that %s is not asked again for the same order", async (_name, answer) => {
  inApp();
  const app = tablet(answer);

  for (const _time of ["first", "again"]) {
    const running = collect(collection);
    await vi.waitFor(() => expect(unknownChargeStore.getState().charge?.isUpToPerson).toBe(true));
    setAsideUnknownCharge();
    expect(await running).toEqual({ state: "unknown" });
  }

  expect(app).toHaveBeenCalledTimes(1);
});

it("says how the terminal is", async () => {
  authStore.setState({ apiUrl: "http://status.test" });
  getClient().send = async () => ({
    data: { data: { provider: "simulator", displayName: "TPE" } },
    status: 200,
    headers: new Headers(),
  });
  await expect(getTpeStatus()).rejects.toThrow(/^Statut TPE invalide: connected: /);
  const status = { provider: "stripe", displayName: "Lecteur", connected: true };
  expect(
    [status, { ...status, provider: "manual" }, { ...status, connected: false, message: "Éteint" }, null].map(
      integratedCardStatusLabel,
    ),
  ).toEqual(["Lecteur pret", "TPE integre non configure", "Éteint", "TPE indisponible"]);
});
