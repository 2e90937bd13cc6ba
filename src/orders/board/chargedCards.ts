import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import type { TpePaymentResult } from "@/payments/terminal/tpePayment";

/** A card that was charged for an order whose payment is not booked yet. */
interface ChargedCard {
  orderId: string;
  /** In cents. */
  amount: number;
  result: TpePaymentResult;
}

/** An order that was then settled on another till leaves its entry behind. */
const MAX_KEPT = 50;

const isChargedCard = (value: unknown): value is ChargedCard => isRecord(value) && typeof value.orderId === "string" && typeof value.amount === "number" && isRecord(value.result);
const cards = storedRecords("caisse_charged_cards", isChargedCard, ({ orderId }) => orderId, MAX_KEPT);

export const chargedCardOf = (orderId: string): ChargedCard | undefined => cards.read().find((card) => card.orderId === orderId);

/** Written down before the payment is booked: whoever tries again must not charge the customer twice. */
export const keepChargedCard = (card: ChargedCard): void => cards.put(card);

export const dropChargedCard = (orderId: string): void => cards.drop(orderId);
