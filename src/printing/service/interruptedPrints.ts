import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";

const KEY = "caisse_open_kitchen_prints";
/** Longer than any print goes on trying: what stands here after that was never finished. */
const LONGEST_PRINT_MS = 60_000;

interface OpenPrint {
  orderId: string;
  number: string;
  startedAt: number;
}

const isOpenPrint = (value: unknown): value is OpenPrint => isRecord(value) && typeof value.orderId === "string" && typeof value.number === "string" && typeof value.startedAt === "number";
const openPrints = storedRecords(KEY, isOpenPrint, ({ orderId }) => orderId);

/** Asks somebody to see whether a kitchen ticket is there. With the order's id the question stays until it is closed. */
export function askForLook(zones: string, number: string, orderId?: string): void {
  const text = tr("Imprimante sans confirmation pour : {{p0}}. Vérifie que le bon de la commande {{p1}} est sorti ; s'il manque, réimprime-le depuis la commande.", { p0: zones, p1: number });
  toast(text, "error", orderId ? { about: `kitchen-print:${orderId}` } : {});
}

/** What this page is printing. */
const own = new Set<string>();

/** Prints for the kitchen. A page that goes away meanwhile leaves the order's number to the next one. */
export async function keepKitchenPrint<T>(order: Pick<Order, "id" | "orderNumber"> & Partial<Order>, print: () => Promise<T>): Promise<T> {
  own.add(order.id);
  openPrints.put({ orderId: order.id, number: getDisplayOrderNumber(order), startedAt: Date.now() });
  try {
    return await print();
  } finally {
    own.delete(order.id);
    openPrints.drop(order.id);
  }
}

// Nobody finishes them any more: the page that comes next need not wait to say so.
globalThis.addEventListener?.("pagehide", () => {
  if (own.size > 0) openPrints.write(openPrints.read().map((print) => (own.has(print.orderId) ? { ...print, startedAt: 0 } : print)));
});

/**
 * Asks for a look at the kitchen's printer where an earlier page may not have printed. Printing by itself could have a
 * dish made twice. Gives back how to stop.
 */
export function tellInterruptedPrints(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const check = () => {
    const prints = openPrints.read().filter(({ orderId }) => !own.has(orderId));
    const isOver = ({ startedAt }: OpenPrint) => Date.now() - startedAt > LONGEST_PRINT_MS;
    for (const { orderId, number } of prints.filter(isOver)) {
      openPrints.drop(orderId);
      askForLook(tr("Cuisine"), number, orderId);
    }
    clearTimeout(timer);
    if (!prints.every(isOver)) timer = setTimeout(check, LONGEST_PRINT_MS);
  };
  // Another window may be closed while it prints.
  const onStorage = ({ key, newValue }: StorageEvent) => {
    if (key === KEY && newValue) check();
  };
  check();
  globalThis.addEventListener?.("storage", onStorage);
  return () => {
    clearTimeout(timer);
    globalThis.removeEventListener?.("storage", onStorage);
  };
}
