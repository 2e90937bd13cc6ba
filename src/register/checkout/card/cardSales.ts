import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { Order } from "@/core/orders/order";
import { onLogout } from "@/core/session/restaurantSession";
import type { TpePaymentResult } from "@/payments/terminal/tpePayment";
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

const isCardSale = (value: unknown): value is CardSale => isRecord(value) && typeof value.id === "string" && isRecord(value.order) && isRecord(value.cart) && isRecord(value.amounts);

const sales = storedRecords("caisse_card_sales", isCardSale, ({ id }) => id);

/** The card sales that this device has not seen the end of. */
export const loadCardSales = sales.read;

/** Written down before the terminal is asked: money that moved must be found again after any reload. */
export const keepCardSale = sales.put;

export const dropCardSale = sales.drop;

// A logout empties the cart: what it holds afterwards was never part of these sales.
onLogout(() => sales.write(loadCardSales().map((sale) => ({ ...sale, isCartCleared: true }))));
