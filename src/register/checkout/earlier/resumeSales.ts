import { onConnection } from "@/core/connection/openWork";
import { reportError } from "@/core/errors/reportError";
import type { Collection } from "@/payments/collect/collection";
import { openCharges } from "@/payments/collect/openCollections";
import {
  leftBookings,
  resumeBookings,
  resumeSetAside,
  resumeWaiting,
  setAsideLeft,
} from "@/payments/collect/resumeCollections";
import { awaitPrintRun } from "../../lazyParts";
import { checkoutStore } from "../checkoutStore";
import { SALE_COLLECTOR } from "../collectSale";
import type { Sale } from "../sale";
import { endEarlierPayment, endSaleOfKey } from "./earlierPayment";
import { isCartHere } from "./endedSales";

let running: Promise<void> | undefined;

/** Whether the customer of this card stands at this window: it has the cart. */
const isWaitedFor = ({ work }: Collection): boolean => isCartHere(work as Sale);

async function resumeAll(): Promise<void> {
  for (const collection of openCharges().filter(({ collector }) => collector === SALE_COLLECTOR)) {
    if (!isWaitedFor(collection)) {
      if (!collection.isSetAside) await setAsideLeft(collection);
      continue;
    }

    checkoutStore.setState({ isProcessing: true });

    try {
      await awaitPrintRun();
      await resumeWaiting(collection, isWaitedFor);
    } finally {
      checkoutStore.setState({ isProcessing: false });
    }
  }

  await resumeSetAside();
  if (leftBookings().length > 0) await awaitPrintRun();
  await endEarlierPayment();
  await resumeBookings();
  await endSaleOfKey();
}

/**
 * Finds out what became of the money that earlier pages of this device were taking, and ends those sales. One whose
 * card may have been charged, and whose cart is still in the register, keeps it from being paid again until that is
 * known.
 */
export async function resumeSales(): Promise<void> {
  // The sale under way in this window ends by itself.
  if (!running && checkoutStore.getState().isProcessing) return;
  running ??= resumeAll()
    .catch((error: unknown) => reportError("ManualOrderPage:resumeCardSales", error))
    .finally(() => {
      running = undefined;
    });
  await running;
}

onConnection(resumeSales);
