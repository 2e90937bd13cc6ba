import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { mergeOrderNumberSettings, normalizeOrderNumberSettings } from "@/core/orders/orderNumbers";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { openInShell } from "@/printing/testing/shell";
import { parseKitchenPrinterRoutes } from "../printers/kitchenRoutes";
import { parseKitchenReceiptCustomization, parseReceiptCustomization } from "../receipts/layoutRecords";

const [ANA, BEN] = ["ana@example.com", "ben@example.com"];
let backEnd: BackEnd;
let puts: number;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ demo: "none" });
  backEnd.addMember("resto-1", ANA);
  backEnd.addMember("resto-2", BEN);
});
afterAll(() => backEnd.dispose());
beforeEach(() => {
  puts = 0;

  backEnd.faults.dropAnswer = ({ method, url }) => {
    if (method === "PUT" && url.startsWith("/api/device/settings/")) puts += 1;
    return false;
  };
});

/** A start of the till: modules of its own over what the device has kept. */
async function start() {
  vi.resetModules();
  const { deviceSettingsStore, hasPendingDeviceSettingsSave } = await import("./deviceSettingsStore");
  const { authStore } = await import("@/core/session/authStore");
  const { loginWithPassword } = await import("@/core/session/accountService");
  await deviceSettingsStore.getState().hydrateFromDesktopConfig();
  const state = () => deviceSettingsStore.getState();
  const settled = (status: string) =>
    vi.waitFor(
      () =>
        expect([state().deviceSettingsSync.status, hasPendingDeviceSettingsSave()]).toEqual([
          status,
          status !== "synced",
        ]),
      15_000,
    );

  return {
    state,
    settled,
    signOut: () => authStore.getState().logout(),
    signIn: async (email: string) => {
      const { token, user } = await loginWithPassword("", email, PASSWORD);
      authStore.getState().setAuth(token, user, "");
    },
    /** The page is gone: nothing of it may speak to the server any more. */
    close: () => authStore.setState({ token: null }),
    printers: () => [state().printerCaisse, state().printerKitchen],
  };
}

it("leaves the next order number to the server, which has counted on, unless somebody chose it", async () => {
  backEnd.knowAdditions();
  const till = await start();
  await till.signIn(ANA);
  const records = backEnd.context.store.kind<{
    id: string;
    settings: { orderNumberSettings: { next: number; max: number } };
  }>("device-settings");
  const saved = () => records.list("resto-1").at(-1);
  till.state().setOrderNumberSettings({ mode: "cyclic", min: 1, max: 100, next: 5 });
  await till.settled("synced");
  const record = saved();
  if (!record) throw new Error("Nothing was saved");

  records.put("resto-1", {
    ...record,
    settings: { ...record.settings, orderNumberSettings: { ...record.settings.orderNumberSettings, next: 42 } },
  });

  till.state().setOrderNumberSettings({ ...till.state().orderNumberSettings, max: 500 });
  await till.settled("synced");
  expect(saved()?.settings.orderNumberSettings).toMatchObject({ max: 500, next: 42 });
  till.state().setOrderNumberSettings({ ...till.state().orderNumberSettings, next: 7 });
  await till.settled("synced");
  expect(saved()?.settings.orderNumberSettings).toMatchObject({ max: 500, next: 7 });
  // Chosen again while the server is still being told of the first choice.
  for (const next of [8, 9]) till.state().setOrderNumberSettings({ ...till.state().orderNumberSettings, next });
  await till.settled("synced");
  expect(saved()?.settings.orderNumberSettings).toMatchObject({ max: 500, next: 9 });
  till.close();
});

it("gives every restaurant and every till its printers back, also after a restart", async () => {
  let till = await start();
  await till.signIn(ANA);
  till.state().setPrinters("tcp://10.0.0.1:9100", "tcp://10.0.0.2:9100");
  await till.settled("synced");

  till.state().setPosId("CAISSE-02");
  expect(till.printers()).toEqual(["tcp://10.0.0.1:9100", "tcp://10.0.0.2:9100"]);
  till.state().setPrinters("tcp://10.0.0.7:9100", null);
  till.state().setAutoPrintMode("none");
  // One change leaves the rest of what the till went by until now.
  expect(till.state().autoPrintKitchen).toBe(true);
  await till.settled("synced");

  await till.signIn(BEN);
  till.state().setPosId(null);
  till.state().setPrinters("tcp://192.168.1.9:9100", null);
  await till.settled("synced");

  till.close();
  till = await start();
  await till.signIn(ANA);
  await vi.waitFor(() => expect(till.printers()).toEqual(["tcp://10.0.0.1:9100", "tcp://10.0.0.2:9100"]), 15_000);
  till.state().setPosId("CAISSE-02");
  expect([...till.printers(), till.state().autoPrintMode]).toEqual(["tcp://10.0.0.7:9100", null, "none"]);
  await till.settled("synced");
  till.close();
});

it("goes on under a new name as it was set up, also when the server hears of it later", async () => {
  const till = await start();
  await till.signIn(ANA);
  const bar = { id: "bar", name: "Bar", printerPath: "tcp://10.0.0.3:9100", categoryIds: ["drinks"], productIds: [] };
  const range = { mode: "cyclic" as const, min: 200, max: 299, next: 240 };
  till.state().setPosId("FIRST");
  till.state().setKitchenPrinterRoutes([{ ...bar, copies: 1, enabled: true }]);
  till.state().setOrderNumberSettings(range);
  await till.settled("synced");
  await backEnd.stop();
  till.state().setPosId("SECOND");
  await till.settled("error");
  expect(till.state()).toMatchObject({ kitchenPrinterRoutes: [bar], orderNumberSettings: range });
  await backEnd.restart();
  till.state().setAutoPrintKitchen(false);
  await till.settled("synced");
  const { getDeviceId } = await import("@/core/session/device");
  expect(
    backEnd.context.store
      .kind<{ id: string; settings: object }>("device-settings")
      .find("resto-1", JSON.stringify([getDeviceId(), "SECOND"]))?.settings,
  ).toMatchObject({ kitchenPrinterRoutes: [bar], orderNumberSettings: range, autoPrintKitchen: false });

  // Back under its first name the same evening, it counts on too.
  till.state().setOrderNumberSettings({ ...range, next: 243 });
  await till.settled("synced");
  till.state().setPosId("FIRST");
  await till.settled("synced");
  expect(till.state()).toMatchObject({ orderNumberSettings: { ...range, next: 243 }, autoPrintKitchen: true });
  till.close();
});

it("sends what the server missed, and does not let its older copy undo it", async () => {
  let till = await start();
  await till.signIn(ANA);
  till.state().setPrinters("old", "old");
  await till.settled("synced");
  await backEnd.stop();
  till.state().setPrinters("new", "new");
  await till.settled("error");
  till.close();

  await backEnd.restart();
  till = await start();
  await till.signIn(ANA);
  await till.settled("synced");
  expect(till.printers()).toEqual(["new", "new"]);
  const { getDeviceId } = await import("@/core/session/device");
  const stored = backEnd.context.store
    .kind<{ id: string; settings: object }>("device-settings")
    .find("resto-1", JSON.stringify([getDeviceId(), ""]));

  expect(stored?.settings).toMatchObject({ printerCaisse: "new", printerKitchen: "new" });
  till.close();
});

it("has one save on its way at a time, with the latest values", async () => {
  const till = await start();
  await till.signIn(ANA);
  for (const printer of ["a", "b", "c", "d"]) till.state().setPrinters(printer, null);
  till.state().setAutoPrintKitchen(false);
  expect(till.state().deviceSettingsSync.status).toBe("local");
  await till.settled("synced");
  expect(puts).toBeLessThanOrEqual(2);
  await till.state().pullRemoteForCurrentContext();
  expect([...till.printers(), till.state().autoPrintKitchen]).toEqual(["d", null, false]);
  till.close();
});

it("prints from every window of the till where one of them says", async () => {
  const first = await start();
  await first.signIn(ANA);
  first.state().setPrinters("old", null);
  await first.settled("synced");
  const second = await start();
  second.state().setPrinters("new", "kitchen");
  second.state().setShowProductImages(false);
  for (const key of ["caisse_device_settings_by_scope", "caisse_show_product_images"])
    window.dispatchEvent(new StorageEvent("storage", { key }));
  expect([...first.printers(), first.state().showProductImages]).toEqual(["new", "kitchen", false]);
  // And what the first changes next leaves the rest as the second set it.
  first.state().setAutoPrintKitchen(false);
  window.dispatchEvent(new StorageEvent("storage", { key: "caisse_device_settings_by_scope" }));
  expect([...second.printers(), second.state().autoPrintKitchen]).toEqual(["new", "kitchen", false]);
  second.state().setShowProductImages(true);
  await first.settled("synced");
  first.close();
  second.close();
});

it("keeps the settings on the device while nobody is signed in", async () => {
  const till = await start();
  till.state().setPrinters("usb", null);
  expect(till.state().deviceSettingsSync.status).toBe("local");
  expect([
    puts,
    localStorage.getItem("caisse_printer_caisse"),
    localStorage.getItem("caisse_device_settings_by_scope"),
  ]).toEqual([0, "usb", null]);
  await till.signIn(ANA);
  expect(till.printers()).toEqual(["usb", null]);
  till.close();
});

describe("in a desktop shell", () => {
  let shell: ReturnType<typeof openInShell>;
  afterEach(() => shell.close());

  it("opens with the shell's printers, and a change made there wins over the server's copy", async () => {
    shell = openInShell({
      printerPath: "virtual://comptoir",
      printerKitchen: "virtual://cuisine",
      autoPrintMode: "sometimes",
    });
    let till = await start();
    expect([...till.printers(), till.state().autoPrintMode]).toEqual([
      "virtual://comptoir",
      "virtual://cuisine",
      "detailed",
    ]);
    await till.signIn(ANA);
    till.state().setPrinters("tcp://10.0.0.1", "tcp://10.0.0.2");
    await till.settled("synced");
    expect(shell.config.read()).toMatchObject({ printerCaisse: "tcp://10.0.0.1", printerKitchen: "tcp://10.0.0.2" });
    till.close();

    shell.config.write({ printerKitchen: "tcp://10.0.0.3" });
    till = await start();
    expect(till.printers()).toEqual(["tcp://10.0.0.1", "tcp://10.0.0.3"]);
    await till.signIn(ANA);
    await till.settled("synced");
    expect(till.printers()).toEqual(["tcp://10.0.0.1", "tcp://10.0.0.3"]);
    till.close();
  });

  it("does not open with the printers of the till that it was before", async () => {
    shell = openInShell({ printerCaisse: "first", printerKitchen: "first" });
    let till = await start();
    await till.signIn(ANA);
    till.state().setPosId("CAISSE-02");
    till.state().setPrinters("second", "second");
    await till.settled("synced");
    till.state().setPosId(null);
    expect(till.printers()).toEqual(["first", "first"]);
    till = await start();
    expect(till.printers()).toEqual(["first", "first"]);
    till.close();
  });
});

describe("whatever was stored", () => {
  it("becomes a layout that prints", () => {
    const receipt = (layout: object) => parseReceiptCustomization(JSON.stringify(layout));
    expect(
      receipt({
        cutFeedLines: "3",
        paperWidth: 58,
        textSize: "xlarge",
        billTitle: "x".repeat(50),
        logoDataUrl: "data:image/jpeg;base64,x",
        showCovers: "yes",
        showSiret: 0,
      }),
    ).toMatchObject({
      cutFeedLines: 3,
      paperWidth: "80",
      textSize: "normal",
      billTitle: "x".repeat(40),
      logoDataUrl: null,
      showCovers: false,
      showSiret: true,
    });
    expect([20, -1, "abc"].map((cutFeedLines) => receipt({ cutFeedLines }).cutFeedLines)).toEqual([12, 0, 2]);
    expect(
      [parseReceiptCustomization("{"), parseReceiptCustomization(null), receipt([])].map(
        ({ paperWidth }) => paperWidth,
      ),
    ).toEqual(["80", "80", "80"]);
    const kitchen = [{ largeText: false }, { textSize: "xlarge", largeText: false }, {}].map(
      (layout) => parseKitchenReceiptCustomization(JSON.stringify(layout)).textSize,
    );

    expect(kitchen).toEqual(["normal", "xlarge", "large"]);
  });

  it("becomes zones that the planner can read", () => {
    const zones = parseKitchenPrinterRoutes(
      JSON.stringify([
        { id: "1", name: "Bar", copies: 7, categoryIds: ["a", 1] },
        { id: "2", name: "Grill", copies: 2.5, enabled: false },
        { id: "3", name: "X", copies: "2", allMenu: "no" },
        { id: "4" },
        null,
      ]),
    );

    expect(
      zones.map(({ name, copies, enabled, categoryIds, allMenu }) => [name, copies, enabled, categoryIds, allMenu]),
    ).toEqual([
      ["Bar", 5, true, ["a"], undefined],
      ["Grill", 3, false, [], undefined],
      ["X", 1, true, [], undefined],
    ]);
    expect([parseKitchenPrinterRoutes("{}"), parseKitchenPrinterRoutes("[")]).toEqual([[], []]);
  });

  it("becomes order numbers in order", () => {
    expect(normalizeOrderNumberSettings({ min: 50, max: 20, next: 10 })).toEqual({
      mode: "daily",
      min: 50,
      max: 50,
      next: 50,
    });
    expect(normalizeOrderNumberSettings({ min: 0 })).toEqual({ mode: "daily", min: 1, max: 100, next: 1 });
    expect(mergeOrderNumberSettings({ mode: "cyclic", min: 1, max: 100, next: 5 }, { next: "", min: "3" })).toEqual({
      mode: "cyclic",
      min: 3,
      max: 100,
      next: 3,
    });
  });
});
