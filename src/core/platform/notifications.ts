import { tr } from "@/i18n";
import { askDevice, ignoringFailures } from "./nativeCall";
import { nativePlugin } from "./nativePlugins";

const UPDATE_AVAILABLE_BASE = 200_000;
const UPDATE_SCHEDULED_BASE = 300_000;

const secondsOf = (time: number) => Math.floor(time / 1000);

/** Asks the person at most once: a refusal is remembered by the device. */
export const ensureNotificationPermission = (): Promise<boolean> =>
  askDevice(async () => {
    const plugin = nativePlugin("notifications");
    const permission = await plugin?.permission();
    return permission === "granted" || (permission === "ask" && (await plugin?.askPermission()) === "granted");
  }, false);

async function show(notification: { id: number; title: string; body: string; at?: Date }) {
  if (!(await ensureNotificationPermission())) return;
  await ignoringFailures(() => nativePlugin("notifications")?.show({ ...notification, sound: "default" }));
}

export const notifyOrderReady = (orderNumber: string | number): Promise<void> =>
  show({
    id: secondsOf(Date.now()) % 2_147_483_647,
    title: tr("Commande prete"),
    body: tr("Commande {{p0}} prete a servir", { p0: orderNumber }),
  });

export const notifyUpdateAvailable = (version: string): Promise<void> =>
  show({
    id: UPDATE_AVAILABLE_BASE + (secondsOf(Date.now()) % 100_000),
    title: tr("Mise a jour disponible"),
    body: tr("Version {{p0}} disponible. Ouvrez VARNO pour l installer.", { p0: version }),
  });

export const scheduleUpdateNotification = (version: string, time: Date): Promise<void> =>
  show({
    id: UPDATE_SCHEDULED_BASE + (secondsOf(time.getTime()) % 100_000),
    title: tr("Mise a jour VARNO"),
    body: tr("La version {{p0}} est prete a installer.", { p0: version }),
    at: time,
  });
