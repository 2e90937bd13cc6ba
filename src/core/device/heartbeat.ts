import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { storage } from "@/core/lib/storage";
import { runsSessionTasks } from "@/core/lib/windowRole";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { APP_VERSION } from "@/core/product/product";
import { authStore } from "@/core/session/authStore";
import { getDeviceId, getDeviceName, regenerateDeviceId } from "@/core/session/device";

const INTERVAL_MS = 60_000;
/** The identifier that another device holds too: this one keeps quiet until it has a new one. */
const CONFLICT_KEY = "caisse_device_heartbeat_conflict_identifier";

const PLATFORMS: ReadonlyArray<[part: string, platform: string]> = [
  // An Android browser names Linux too, so the order matters.
  ["android", "android"],
  ["iphone", "ios"],
  ["ipad", "ios"],
  ["mac", "macos"],
  ["win", "windows"],
  ["linux", "linux"],
];

export function heartbeatPlatform(): string {
  const agent = globalThis.navigator?.userAgent?.toLowerCase();
  if (agent === undefined) return "unknown";
  return PLATFORMS.find(([part]) => agent.includes(part))?.[1] ?? "web";
}

async function hardwareId(): Promise<string | undefined> {
  try {
    return (await getDesktopShell()?.system?.getHardwareId()) || undefined;
  } catch {
    return undefined;
  }
}

let timer: ReturnType<typeof setInterval> | undefined;

/** Tells the server that this till is there. Never fails towards its caller. */
export async function sendDeviceHeartbeat(isFirstTry = true): Promise<void> {
  const { token, user } = authStore.getState();
  if (!token || !user?.restaurantId || !runsSessionTasks()) return;

  const identifier = getDeviceId();
  if (identifier === storage.get(CONFLICT_KEY)) return;

  try {
    await getClient().post("/api/device/heartbeat", {
      type: "CAISSE",
      identifier,
      hardwareId: await hardwareId(),
      name: getDeviceName(),
      platform: heartbeatPlatform(),
      appVersion: APP_VERSION,
      systemInfo: {
        userAgent: globalThis.navigator?.userAgent,
        screenWidth: globalThis.screen?.width,
        screenHeight: globalThis.screen?.height,
        language: globalThis.navigator?.language,
      },
    });
  } catch (error) {
    const isClash = failedAnswer(error).status === 409;

    if (isClash && isFirstTry) {
      // Two beats that clash together must not take two new identifiers.
      if (getDeviceId() === identifier) regenerateDeviceId();
      storage.remove(CONFLICT_KEY);
      await sendDeviceHeartbeat(false);
      return;
    }

    if (isClash) {
      storage.set(CONFLICT_KEY, getDeviceId());
      stopDeviceHeartbeat();
    }

    reportError("deviceHeartbeat:send", error);
  }
}

export function startDeviceHeartbeat(): void {
  if (timer !== undefined) return;
  timer = setInterval(() => void sendDeviceHeartbeat(), INTERVAL_MS);
  void sendDeviceHeartbeat();
}

export function stopDeviceHeartbeat(): void {
  clearInterval(timer);
  timer = undefined;
}

/** Beats exactly while a restaurant is signed in. Called once, at start-up. */
export function followSessionWithHeartbeat(): () => void {
  return authStore.subscribe((state, before) => {
    const isBound = Boolean(state.token && state.user?.restaurantId);
    const wasBound = Boolean(before.token && before.user?.restaurantId);
    if (isBound && !wasBound) startDeviceHeartbeat();
    else if (!isBound && wasBound) stopDeviceHeartbeat();
  });
}
