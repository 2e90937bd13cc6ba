import { asList, isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { Order } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import type { TpePaymentResult } from "@/register/terminal/tpePayment";
import type { Sale } from "../sale";

/** A sale whose order exists and whose card was, or may have been, charged. */
export interface CardSale extends Sale {
  /** Also the id of the charge. */
  id: string;
  order: Order;
  /** What the terminal was asked for. */
  cardAmount: number;
  /** Its answer, once there is one: a payment app cannot be asked a second time. */
  charged?: TpePaymentResult;
  /** The cart was emptied already: what it holds now is another sale. */
  isCartCleared?: boolean;
}

const KEY = "caisse_card_sales";

const isCardSale = (value: unknown): value is CardSale => isRecord(value) && typeof value.id === "string" && isRecord(value.order) && isRecord(value.cart) && isRecord(value.amounts);

/** The card sales that this device has not seen the end of. */
export const loadCardSales = (): CardSale[] => asList(storage.getJson(KEY)).filter(isCardSale);

const save = (sales: readonly CardSale[]) => (sales.length > 0 ? void storage.setJson(KEY, sales) : storage.remove(KEY));

/** Written down before the terminal is asked: money that moved must be found again after any reload. */
export const keepCardSale = (sale: CardSale): void => save([...loadCardSales().filter(({ id }) => id !== sale.id), sale]);

export const dropCardSale = (id: string): void => save(loadCardSales().filter((sale) => sale.id !== id));

// A logout empties the cart: what it holds afterwards was never part of these sales.
onLogout(() => save(loadCardSales().map((sale) => ({ ...sale, isCartCleared: true }))));
