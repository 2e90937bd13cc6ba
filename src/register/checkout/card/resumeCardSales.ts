import { withWindowLock } from "@/core/lib/windowLock";
import { onReconnectFlush } from "@/core/connection/reconnectTasks";
import { reportError } from "@/core/errors/reportError";
import { authStore } from "@/core/session/authStore";
import { CartStore } from "@/register/cart/CartStore";
import { type CardSale, loadCardSales } from "./cardSales";
import { checkoutStore } from "../checkoutStore";
import { resumeCardSale } from "../completeSale";
import { wait } from "@/core/lib/wait";
import { resetAfterOrder } from "../sale";

/** One window at a time works on a card sale. */
export const cardSaleLock = (id: string): string => `card_sale_${id}`;

const openSales = () => {
  const restaurantId = authStore.getState().user?.restaurantId;
  return loadCardSales().filter((sale) => sale.restaurantId === restaurantId);
};

const stillOpen = (id: string): CardSale | undefined => openSales().find((sale) => sale.id === id);

/** The restored cart holds copies: what is the same as at the sale must count as the same. */
function restored(sale: CardSale): CardSale {
  const { discount } = CartStore.getState();
  return JSON.stringify(discount) === JSON.stringify(sale.cart.discount) ? { ...sale, cart: { ...sale.cart, discount } } : sale;
}

async function resumeBlocking({ id, ...former }: CardSale): Promise<void> {
  for (;;) {
    const run = await withWindowLock(cardSaleLock(id), async () => {
      const sale = stillOpen(id);
      // Another window has ended the sale or set it aside, but this one still shows its lines.
      if (!sale || sale.isCartCleared) resetAfterOrder(restored({ id, ...former }));
      if (sale) await resumeCardSale(restored(sale));
    });
    if (run.done) return;
    await wait(Math.min(run.freeInMs, 1000));
  }
}

let running: Promise<void> | undefined;

/** Looks up the charges that were set aside. They keep nobody waiting who pays otherwise. */
export async function resumeSetAside(): Promise<void> {
  for (const { id } of openSales().filter((sale) => sale.isCartCleared)) {
    await withWindowLock(cardSaleLock(id), async () => {
      const sale = stillOpen(id);
      if (sale) await resumeCardSale(sale);
    });
  }
}

async function resumeAll(): Promise<void> {
  for (const sale of openSales().filter(({ isCartCleared }) => !isCartCleared)) {
    checkoutStore.setState({ isProcessing: true });
    try {
      await resumeBlocking(sale);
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
export async function resumeCardSales(): Promise<void> {
  // The sale under way in this window ends by itself.
  if (!running && checkoutStore.getState().isProcessing) return;
  running ??= resumeAll()
    .catch((error: unknown) => reportError("ManualOrderPage:resumeCardSales", error))
    .finally(() => {
      running = undefined;
    });
  await running;
}

onReconnectFlush(resumeCardSales);
