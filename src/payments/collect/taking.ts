/** What this page is taking at this moment: the one place that knows. */
import { useEffect } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { setPaymentProbe } from "@/core/http/client";
import { asTexts } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { withWindowLock } from "@/core/lib/windowLock";
import { type Collection, isAbout } from "./collection";

interface Taking {
  collections: readonly Collection[];
  /** Screens on which a customer is about to pay. */
  screens: number;
}

const takingStore = createStore<Taking>()(() => ({ collections: [], screens: 0 }));

const isPaying = ({ collections, screens }: Taking): boolean => collections.length + screens > 0;

setPaymentProbe(() => isPaying(takingStore.getState()));

/** Whether a customer is paying: nothing else may come between. */
export const useIsPaymentOpen = (): boolean => useStore(takingStore, isPaying);

/** Says that a customer is paying on this screen. */
export function useOpenPayment(isOpen = true): void {
  useEffect(() => {
    if (!isOpen) return;
    const changeBy = (difference: number) => takingStore.setState(({ screens }) => ({ screens: screens + difference }));

    changeBy(1);
    return () => changeBy(-1);
  }, [isOpen]);
}

export const isUnderWay = (id: string): boolean =>
  takingStore.getState().collections.some((collection) => collection.id === id);

const takes = ({ collections }: Taking, orderId: string): boolean =>
  collections.some((collection) => isAbout(collection, orderId));

/** Whether this page is taking money for the order: what comes of that says more than the event before it. */
export const isBeingPaid = (orderId: string): boolean => takes(takingStore.getState(), orderId);
export const useIsBeingPaid = (orderId: string): boolean => useStore(takingStore, (taking) => takes(taking, orderId));

/** Whoever ends a collection of another page holds this lock between the windows. */
export const lockOf = (id: string): string => `collection_${id}`;

/** Takes money, and keeps everybody else from ending it. The customer does not wait for the lock. */
export async function whileTaking<T>(collection: Collection, take: () => Promise<T>): Promise<T> {
  takingStore.setState(({ collections }) => ({ collections: [...collections, collection] }));
  const taking = take();
  void withWindowLock(lockOf(collection.id), () => taking.catch(() => undefined));

  try {
    return await taking;
  } finally {
    takingStore.setState(({ collections }) => ({ collections: collections.filter((other) => other !== collection) }));
  }
}

const TAKEN_KEY = "caisse_taken_here";
const MOST = 50;

const taken = (): string[] => asTexts(storage.getJson(TAKEN_KEY));

/** Whether any window of this till is taking the money of the order, or has just taken it. */
export const isTakenHere = (orderId: string): boolean => taken().includes(orderId);

export function noteTaken(orderIds: readonly string[], isTaken = true): void {
  const others = taken().filter((id) => !orderIds.includes(id));
  storage.setJson(TAKEN_KEY, [...others, ...(isTaken ? orderIds : [])].slice(-MOST));
}
