import { asList, isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import type { TpePaymentResult } from "@/register/terminal/tpePayment";

/** A card that was charged for an order whose payment is not booked yet. */
interface ChargedCard {
  orderId: string;
  /** In cents. */
  amount: number;
  result: TpePaymentResult;
}

const KEY = "caisse_charged_cards";
/** An order that was then settled on another till leaves its entry behind. */
const MAX_KEPT = 50;

const isChargedCard = (value: unknown): value is ChargedCard => isRecord(value) && typeof value.orderId === "string" && typeof value.amount === "number" && isRecord(value.result);
const load = (): ChargedCard[] => asList(storage.getJson(KEY)).filter(isChargedCard);

export const chargedCardOf = (orderId: string): ChargedCard | undefined => load().find((card) => card.orderId === orderId);

/** Written down before the payment is booked: whoever tries again must not charge the customer twice. */
export const keepChargedCard = (card: ChargedCard): void => void storage.setJson(KEY, [...load().filter(({ orderId }) => orderId !== card.orderId), card].slice(-MAX_KEPT));

export const dropChargedCard = (orderId: string): void => void storage.setJson(KEY, load().filter((card) => card.orderId !== orderId));
