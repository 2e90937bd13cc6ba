import { businessStore } from "@/core/business/businessStore";
import { orderNumberText } from "@/core/business/displayOrderNumber";
import { type Device, deviceStatus, fetchDevices } from "@/core/device/devices";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { asList, asRecord } from "@/core/lib/json";
import { notifStore, toast } from "@/core/notify/notifStore";
import { getDeviceId } from "@/core/session/device";
import { tr } from "@/i18n";
import { TABLE_BILL_EVENTS_PATH } from "@/kitchen/queue/waiterTicketClaims";
import { tableLabel } from "@/tables/tableName";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { isReminded, kitchenReader, kitchenWordStore } from "../checkout/kitchenWord";
import type { ReceiptOrder } from "@/printing/model/orderAmounts";

const showsOrders = ({ type }: Device): boolean =>
  type === "KDS" || (type === "CAISSE" && businessStore.getState().features.kds);

/** The other screens where somebody can read the order: the kitchen's own, and the boards of other tills. */
const otherScreens = (devices: readonly Device[]): Device[] =>
  devices.filter(
    (device) => device.identifier !== getDeviceId() && deviceStatus(device) === "online" && showsOrders(device),
  );

const remind = () => kitchenWordStore.setState(({ readers }) => ({ readers: [...readers, kitchenReader()] }));

async function readElsewhere(): Promise<Device[]> {
  const screens = otherScreens(await fetchDevices().catch(() => []));
  if (screens.length > 0) kitchenWordStore.setState({ readers: [] });
  return screens;
}

/**
 * A sale of which this till prints nothing for the kitchen: without a word nobody would begin to cook. `hadStopped`: it
 * was begun earlier, maybe at a till that prints. Its cooks wait for paper, whatever that till's board shows.
 */
export async function tellKitchenIsUnaware(order: ReceiptOrder, hadStopped = false): Promise<void> {
  const wasReminded = isReminded();
  const screens = await readElsewhere();
  if (wasReminded) return;

  if (screens.length > 0) {
    if (hadStopped && !screens.some(({ type }) => type === "KDS"))
      toast(`#${orderNumberText(order)} : ${tr("à annoncer en cuisine")}`, "warning");
    return;
  }

  remind();
  notifStore
    .getState()
    .addNotif(
      tr(
        "Commande #{{p0}} : la cuisine n'a rien reçu, cette caisse n'a pas d'imprimante cuisine. Prévenez-la de vive voix.",
        { p0: orderNumberText(order) },
      ),
      "warning",
    );
}

/** A till that prints for the kitchen has taken the ticket by then. */
const TAKEN_WITHIN_MS = 10_000;
const watched = new Map<string, ReturnType<typeof setTimeout>>();

async function tellIfUntaken(eventId: string, place: string): Promise<void> {
  const { data } = await getClient().get<unknown>(`${TABLE_BILL_EVENTS_PATH}/kitchen-pending`);
  if (!asList(asRecord(asRecord(data).data).untakenIds).includes(eventId) || (await readElsewhere()).length > 0) return;
  const p0 = place.startsWith("#") ? place : tableLabel(place);
  if (isReminded()) return toast(tr("{{p0}} : modification à annoncer en cuisine", { p0 }), "info");
  remind();
  notifStore.getState().addNotif(
    tr("{{p0}} : la cuisine n'a pas reçu la modification, aucune caisse ne l'imprime. Prévenez-la de vive voix.", {
      p0,
    }),
    "warning",
  );
}

/** What was changed here of an order that the kitchen has: whoever changed it hears when no till prints that. */
export function watchKitchenChange(eventId: string, place: string): void {
  if (!getPrinterSettings().autoPrintKitchen) return;
  clearTimeout(watched.get(eventId));

  const look = () => {
    watched.delete(eventId);
    tellIfUntaken(eventId, place).catch((error: unknown) => reportError("kitchenReach:change", error));
  };

  watched.set(eventId, setTimeout(look, TAKEN_WITHIN_MS));
}
