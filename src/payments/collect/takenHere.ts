import { asTexts } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";

const TAKEN_KEY = "caisse_taken_here";
const MOST = 50;

const taken = (): string[] => asTexts(storage.getJson(TAKEN_KEY));

/** Whether this till is taking the money of the order, or has just taken it, on any screen of any of its windows. */
export const isTakenHere = (orderId: string): boolean => taken().includes(orderId);

export function noteTaken(orderIds: readonly string[], isTaken = true): void {
  const others = taken().filter((id) => !orderIds.includes(id));
  storage.setJson(TAKEN_KEY, [...others, ...(isTaken ? orderIds : [])].slice(-MOST));
}
