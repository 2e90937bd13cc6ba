import { businessStore } from "@/core/business/businessStore";
import { orderNumberText } from "@/core/business/displayOrderNumber";
import { type Device, deviceStatus, fetchDevices } from "@/core/device/devices";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import type { PaperLine } from "@/core/kitchen/changePaper";
import { ADDED_LINE_PREFIX, REMOVED_LINE_PREFIX } from "@/core/kitchen/ticketDiff";
import { uuid } from "@/core/lib/ids";
import { toast } from "@/core/notify/notifStore";
import { getPermissions } from "@/core/permissions/usePermissions";
import { getDeviceId } from "@/core/session/device";
import { tr } from "@/i18n";
import { TABLE_BILL_EVENTS_PATH } from "@/kitchen/queue/waiterTicketClaims";
import type { ReceiptOrder } from "@/printing/model/orderAmounts";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { tableLabel } from "@/tables/tableName";
import { aboutUntold, aboutUntoldDish, isReminded, kitchenReader, kitchenWordStore } from "./kitchenWord";

const remind = () => kitchenWordStore.setState(({ readers }) => ({ readers: [...readers, kitchenReader()] }));

/**
 * Whether the kitchen has a screen of its own, and whether there are other tills. Their boards tell nothing: cooks who
 * read paper do not look at them.
 */
async function lookAround(): Promise<{ hasKitchenScreen: boolean; hasOtherTills: boolean }> {
  const others = (await fetchDevices().catch((): Device[] => [])).filter(
    (device) => device.identifier !== getDeviceId() && deviceStatus(device) === "online",
  );
  const hasKitchenScreen = others.some(({ type }) => type === "KDS");
  if (hasKitchenScreen) kitchenWordStore.setState({ readers: [] });
  return { hasKitchenScreen, hasOtherTills: others.some(({ type }) => type === "CAISSE") };
}

function stopPrinting(): void {
  deviceSettingsStore.getState().setAutoPrintKitchen(false);
  toast(tr("Cette caisse n'imprime plus pour la cuisine : à changer dans Tickets & impression."), "info");
}

/**
 * Only people know whether the cooks read a till's board. Who says so is not told again, not even when nobody has the
 * order: so they are asked first.
 */
const readOnBoard = (about: string) => ({
  label: tr("La cuisine lit l'écran"),
  run: () =>
    toast(
      tr("Cette caisse ne préviendra plus quand la cuisine n'a rien reçu. Les cuisiniers lisent bien l'écran ?"),
      "warning",
      { about, action: { label: tr("Oui, ne plus prévenir"), run: stopPrinting } },
    ),
});

/**
 * A sale of which this till prints nothing for the kitchen: without a word nobody would begin to cook. It waits until
 * somebody has noted it, or nobody needs to cook any more.
 */
export async function tellKitchenIsUnaware(order: ReceiptOrder): Promise<void> {
  const wasReminded = isReminded();
  const { hasKitchenScreen, hasOtherTills } = await lookAround();
  if (wasReminded || hasKitchenScreen) return;

  remind();
  const about = aboutUntold(order.id);
  const p0 = orderNumberText(order);
  const mayStop = businessStore.getState().features.kds && getPermissions().can("manage_printers");
  toast(
    hasOtherTills
      ? tr(
          "Commande #{{p0}} : la cuisine n'a rien reçu. Imprimez son bon depuis l'historique de la caisse qui a l'imprimante, ou prévenez-la.",
          { p0 },
        )
      : tr(
          "Commande #{{p0}} : la cuisine n'a rien reçu, cette caisse n'a pas d'imprimante cuisine. Prévenez-la de vive voix.",
          { p0 },
        ),
    "warning",
    { about, ...(mayStop ? { action: readOnBoard(about) } : {}) },
  );
}

type SpokenLine = Pick<PaperLine, "name" | "quantity" | "options">;

function spokenLine({ name, quantity, options }: SpokenLine): string {
  const dish = name.replace(REMOVED_LINE_PREFIX, "").replace(ADDED_LINE_PREFIX, "");
  const said = options.map((option) => option.name).filter((option) => !option.startsWith("Motif: "));
  const p0 = [`${quantity}x ${dish}`, ...said].join(", ");
  if (name.startsWith(REMOVED_LINE_PREFIX)) return tr("annulé : {{p0}}", { p0 });
  return name.startsWith(ADDED_LINE_PREFIX) ? tr("ajouté : {{p0}}", { p0 }) : p0;
}

const withSpokenLines = (word: string, lines: readonly SpokenLine[]): string =>
  lines.length > 0 ? `${word} — ${lines.map(spokenLine).join(" · ")}` : word;

/**
 * What was changed or cancelled of an order that the cooks have, where no printer of this till tells them. Somebody has
 * to, perhaps in a minute: it waits until they have noted it, and says what to tell.
 */
export async function askToTellChange(
  place: string,
  lines: ReadonlyArray<PaperLine & { orderId: string }>,
): Promise<void> {
  if (!getPrinterSettings().autoPrintKitchen) return;

  const { hasKitchenScreen } = await lookAround();
  const word = tr("{{p0}} : modification à annoncer en cuisine", { p0: place });
  const [{ orderId = "" } = {}] = lines;
  // Nobody makes what was added to an order that is cancelled since. Of what was taken off, the cooks must hear.
  const isToMake = lines.every((line) => line.orderId === orderId && line.name.startsWith(ADDED_LINE_PREFIX));
  const about = isToMake ? aboutUntoldDish(orderId) : `untold-change:${uuid()}`;
  // Where the kitchen has a screen, the cooks read it there.
  toast(withSpokenLines(word, lines), "warning", hasKitchenScreen ? {} : { about });
}

/** A till that prints for the kitchen has taken the ticket by then. */
const TAKEN_WITHIN_MS = 10_000;
const watched = new Map<string, ReturnType<typeof setTimeout>>();

async function tellIfUntaken(eventId: string, place: string): Promise<void> {
  const { data } = await getClient().get<{ data?: { untaken?: Array<{ id: string; lines: SpokenLine[] }> } }>(
    `${TABLE_BILL_EVENTS_PATH}/kitchen-pending`,
  );
  const ticket = data.data?.untaken?.find(({ id }) => id === eventId);
  if (!ticket || (await lookAround()).hasKitchenScreen) return;

  const p0 = place.startsWith("#") ? place : tableLabel(place);
  const message = isReminded()
    ? tr("{{p0}} : modification à annoncer en cuisine", { p0 })
    : tr("{{p0}} : la cuisine n'a pas reçu la modification, aucune caisse ne l'imprime. Prévenez-la de vive voix.", {
        p0,
      });

  remind();
  toast(withSpokenLines(message, ticket.lines), "warning", { about: `untold-change:${eventId}` });
}

/** The restaurant wants no paper of it: nobody misses one. */
export function forgetKitchenChange(eventId: string): void {
  clearTimeout(watched.get(eventId));
  watched.delete(eventId);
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
