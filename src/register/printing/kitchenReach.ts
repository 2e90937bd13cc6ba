import { businessStore } from "@/core/business/businessStore";
import { orderNumberText } from "@/core/business/displayOrderNumber";
import { type Device, deviceStatus, fetchDevices } from "@/core/device/devices";
import { notifStore } from "@/core/notify/notifStore";
import { getDeviceId } from "@/core/session/device";
import { tr } from "@/i18n";
import { isReminded, kitchenReader, kitchenWordStore } from "../checkout/kitchenWord";
import type { ReceiptOrder } from "@/printing/model/orderAmounts";

/** Whether somebody can read the order on another screen: the kitchen's own, or the board of another till. */
const isOnAnotherScreen = (devices: readonly Device[]): boolean =>
  devices.some((device) => device.identifier !== getDeviceId() && deviceStatus(device) === "online" && (device.type === "KDS" || (device.type === "CAISSE" && businessStore.getState().features.kds)));

/** A sale of which this till prints nothing for the kitchen: without a word nobody would begin to cook. */
export async function tellKitchenIsUnaware(order: ReceiptOrder): Promise<void> {
  const wasReminded = isReminded();
  const devices = await fetchDevices().catch(() => []);
  if (isOnAnotherScreen(devices)) return kitchenWordStore.setState({ readers: [] });
  if (wasReminded) return;
  kitchenWordStore.setState(({ readers }) => ({ readers: [...readers, kitchenReader()] }));
  notifStore.getState().addNotif(tr("Commande #{{p0}} : la cuisine n'a rien reçu, cette caisse n'a pas d'imprimante cuisine. Prévenez-la de vive voix.", { p0: orderNumberText(order) }), "warning");
}
