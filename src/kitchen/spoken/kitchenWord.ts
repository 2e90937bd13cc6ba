import { createStore } from "zustand/vanilla";
import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { businessToday } from "@/core/business/today";
import { uuid } from "@/core/lib/ids";
import { notifStore, toast } from "@/core/notify/notifStore";
import type { Order, OrderStatus } from "@/core/orders/order";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { getPrinterSettings, hasKitchenPrinter } from "@/settings/printers/printerRoles";

/**
 * Who has read in full that the kitchen hears of nothing from this till. They are reminded by a word in the message of
 * each sale: a warning that comes every time is closed unread after an hour. Empty as soon as another screen has the
 * orders.
 */
export const kitchenWordStore = createStore<{ readers: readonly string[] }>()(() => ({ readers: [] }));

/** At the next service they are told in full again; midnight comes in the middle of one. */
export const kitchenReader = (): string => `${authStore.getState().user?.id ?? ""} ${businessToday()}`;

export const isReminded = (): boolean => kitchenWordStore.getState().readers.includes(kitchenReader());

/** A till that is not meant to print for the kitchen has that switched off. */
export const shouldPrintButCannot = (): boolean => getPrinterSettings().autoPrintKitchen && !hasKitchenPrinter();

/** The message that ends a sale, with what the cashier has to do where nothing tells the kitchen. */
export const withKitchenWord = (message: string): string =>
  isReminded() && shouldPrintButCannot() ? `${message} · ${tr("à annoncer en cuisine")}` : message;

/** The same where no message ends the sale yet. */
export function tellKitchenWord(order: Order): void {
  const about = `#${getDisplayOrderNumber(order)}`;
  const message = withKitchenWord(about);
  if (message !== about) toast(message, "warning");
}

/** What asks somebody to tell the cooks, and what ends that by itself: who has an order ready was told of it. */
const ENDS: Readonly<Record<string, readonly OrderStatus[]>> = {
  "untold-order": ["CANCELLED", "READY"],
  "untold-dish": ["CANCELLED"],
};

export const aboutUntold = (orderId: string): string => `untold-order:${orderId}`;

/** Each dish that an order gets later is told on its own. */
export const aboutUntoldDish = (orderId: string): string => `untold-dish:${orderId}:${uuid()}`;

export const openRequests = (): Array<{ about: string; orderId: string; ends: readonly OrderStatus[] }> =>
  notifStore.getState().notifs.flatMap(({ about = "" }) => {
    const [kind = "", orderId = ""] = about.split(":");
    const ends = ENDS[kind];
    return ends ? [{ about, orderId, ends }] : [];
  });

/** The server has the order, and did not hand it on to the kitchen's screen. */
export const tellNotShown = (orderId: string, place: string): void =>
  toast(`${place} · ${tr("Commande creee mais pas encore affichee en cuisine : verifiez l'ecran cuisine")}`, "error", {
    about: aboutUntold(orderId),
  });
