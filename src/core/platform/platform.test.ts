import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { hapticSuccess } from "./haptics";
import type { NativeBridge, NativePlugins } from "./nativePlugins";
import { isNativeSpeechAvailable } from "./nativeSpeech";
import { initNativeUi } from "./nativeUi";
import { ensureNotificationPermission, notifyOrderReady, scheduleUpdateNotification } from "./notifications";
import { getPlatform } from "./platform";
import { saveOrShareFile } from "./saveOrShareFile";

const onPhone = (plugins: Partial<NativePlugins> = {}): NativeBridge => ({
  isNative: () => true,
  getPlatform: () => "android",
  plugins,
});

beforeEach(() => vi.useFakeTimers({ now: new Date("2026-03-02T10:00:00Z") }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  globalThis.varnoNative = undefined;
  globalThis.varnoShell = undefined;
});

it("knows where it runs, the desktop shell first", () => {
  expect(getPlatform()).toBe("web");
  vi.spyOn(globalThis, "matchMedia").mockReturnValue({ matches: true } as MediaQueryList);
  expect(getPlatform()).toBe("pwa");
  globalThis.varnoNative = onPhone();
  expect(getPlatform()).toBe("native");
  globalThis.varnoShell = {};
  expect(getPlatform()).toBe("desktop");
});

it.each([
  ["a browser", undefined],
  ["a phone without the plugins", onPhone()],
  [
    "a phone whose bridge is broken",
    {
      ...onPhone(),
      isNative: () => {
        throw new Error("broken");
      },
    },
  ],
])("leaves the device's comforts out in %s", async (_, bridge) => {
  globalThis.varnoNative = bridge;
  await Promise.all([hapticSuccess(), initNativeUi(), notifyOrderReady(12)]);
  expect([await ensureNotificationPermission(), await isNativeSpeechAvailable()]).toEqual([false, false]);
});

it("notifies with permission, and asks for it only where nothing was decided", async () => {
  const show = vi.fn(async () => {});
  const askPermission = vi.fn(async () => "granted" as const);
  const permission = vi.fn<NativePlugins["notifications"]["permission"]>(async () => "denied");
  globalThis.varnoNative = onPhone({ notifications: { permission, askPermission, show } });
  await notifyOrderReady(12);
  expect([askPermission.mock.calls.length, show.mock.calls.length]).toEqual([0, 0]);
  permission.mockResolvedValue("ask");
  await notifyOrderReady(12);
  const at = new Date("2026-03-03T07:00:00Z");
  await scheduleUpdateNotification("1.3.0", at);
  expect(show.mock.calls).toEqual([
    [{ id: 1_772_445_600, title: "Commande prete", body: "Commande 12 prete a servir", sound: "default" }],
    [
      {
        id: 321_200,
        title: "Mise a jour VARNO",
        body: "La version 1.3.0 est prete a installer.",
        sound: "default",
        at,
      },
    ],
  ]);
});

it("shares a file on a phone byte for byte, and downloads it elsewhere", async () => {
  const write = vi.fn<NativePlugins["files"]["write"]>(async () => "cache://file");
  const share = vi.fn(async () => {});
  globalThis.varnoNative = onPhone({ files: { write, share } });
  const bytes = Uint8Array.from({ length: 70_000 }, (_, index) => index % 256);
  await saveOrShareFile('a/b:"c.xlsx', bytes.buffer);
  await saveOrShareFile("", "é;1");
  const [[sheet], [text]] = write.mock.calls as unknown as [[{ name: string; base64: string }], [unknown]];
  expect(sheet.name).toBe("a_b__c.xlsx");
  expect(Buffer.from(sheet.base64, "base64").equals(bytes)).toBe(true);
  expect(text).toEqual({ name: "export.csv", text: "é;1" });
  expect(share).toHaveBeenCalledWith({ title: "a_b__c.xlsx", dialogTitle: "a_b__c.xlsx", files: ["cache://file"] });
  share.mockRejectedValue(new Error("refused"));
  await expect(saveOrShareFile("x.csv", "x")).rejects.toThrow("refused");

  globalThis.varnoNative = undefined;
  const data: Blob[] = [];
  vi.spyOn(URL, "createObjectURL").mockImplementation((blob) => `blob:${data.push(blob as Blob)}`);
  const clicked: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    clicked.push(this.download);
  });
  await saveOrShareFile("jour.csv", "é");
  expect([clicked, data[0]?.type, await data[0]?.text()]).toEqual([["jour.csv"], "text/csv;charset=utf-8", "é"]);
});
