import { onReconnectFlush } from "@/core/connection/reconnectTasks";
import { reportError } from "@/core/errors/reportError";
import { openCollections, resumeSetAside, resumeWaiting } from "@/payments/collect/collect";
import { awaitPrintRun } from "../lazyParts";
import { checkoutStore } from "./checkoutStore";
import { clearSoldCart, SALE_COLLECTOR } from "./collectSale";
import type { Sale } from "./sale";

let running: Promise<void> | undefined;

async function resumeAll(): Promise<void> {
  for (const collection of openCollections().filter(({ collector, isSetAside }) => collector === SALE_COLLECTOR && !isSetAside)) {
    checkoutStore.setState({ isProcessing: true });
    try {
      await awaitPrintRun();
      // Ended in another window, but this one still shows its lines.
      await resumeWaiting(collection, () => clearSoldCart(collection.work as Sale));
    } finally {
      checkoutStore.setState({ isProcessing: false });
    }
  }
  await resumeSetAside();
}

/**
 * Finds out what became of the cards that this device had charged, and books what they paid. A sale whose cart is
 * still in the register keeps it from being paid again until that is known.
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

onReconnectFlush(resumeSales);
