import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { fetchOptionCatalog, type OptionCatalogEntry } from "@/back_office/shared/catalogue/optionCatalog";
import { fetchStockAlerts, fetchStockProducts } from "@/back_office/shared/stock/products";
import type { StockAlert, StockProduct } from "@/back_office/shared/stock/records";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { failedAnswer } from "@/core/http/failures";
import { type Loaded, useLoaded } from "@/ui/page/useLoaded";

export interface StockLists {
  products: StockProduct[];
  entries: OptionCatalogEntry[];
  /** As the server counted them when it was asked. */
  alerts: StockAlert[];
  /** Counted before the server stopped answering. */
  isLastSeen: boolean;
}

export interface Stock extends Loaded<StockLists> {
  /** What was added to a count, or taken from it, before the server has said so. */
  adjustQuantity: (id: string, difference: number) => void;
  updateProduct: (id: string, patch: Partial<StockProduct>) => void;
  updateEntry: (id: string, patch: Partial<OptionCatalogEntry>) => void;
}

/** A server may keep the options from whoever counts the dishes: those are counted all the same. */
const noneIfRefused = (error: unknown) => (failedAnswer(error).status === 403 ? [] : Promise.reject(error));

async function loadStock(): Promise<StockLists> {
  const [products, entries, alerts] = await Promise.all([
    fetchStockProducts(),
    fetchOptionCatalog().catch(noneIfRefused),
    fetchStockAlerts(),
  ]);

  return { products: products.data, entries, alerts: alerts.data, isLastSeen: products.isLastSeen };
}

const patched = <T extends { id: string }>(list: readonly T[], id: string, patch: Partial<T>): T[] =>
  list.map((record) => (record.id === id ? { ...record, ...patch } : record));

/** Another number whenever something was sold, counted or edited, here or elsewhere. */
export const useStockChanges = (): number =>
  useStore(ConnectionStore, (state) => state.menuRefreshTick + state.stockCountTick);

/** Somebody who counts a shelf changes ten things in a row. */
const QUIET_MS = 300;

/**
 * All that is left in the kitchen, read once for every section: they agree on it, and so does the badge of the alerts.
 */
export function useStock(section: string): Stock {
  const refreshSignal = useStockChanges();
  const stock = useLoaded("stock", loadStock);
  const { change, reload } = stock;
  const signal = `${section}:${refreshSignal}`;
  const seen = useRef(signal);
  useEffect(() => {
    if (seen.current === signal) return undefined;
    const timer = setTimeout(() => {
      seen.current = signal;
      reload();
    }, QUIET_MS);

    return () => clearTimeout(timer);
  }, [signal, reload]);
  const withMore = (product: StockProduct, difference: number) => ({
    ...product,
    quantity: product.quantity === null ? null : Math.max(0, product.quantity + difference),
  });

  return {
    ...stock,
    adjustQuantity: (id, difference) =>
      change((lists) => ({
        ...lists,
        products: lists.products.map((product) => (product.id === id ? withMore(product, difference) : product)),
      })),
    updateProduct: (id, patch) => change((lists) => ({ ...lists, products: patched(lists.products, id, patch) })),
    updateEntry: (id, patch) => change((lists) => ({ ...lists, entries: patched(lists.entries, id, patch) })),
  };
}
