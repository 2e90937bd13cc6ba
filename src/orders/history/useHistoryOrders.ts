import { useEffect, useRef, useState } from "react";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import type { OrderPage } from "@/core/orders/service/orderCaches";
import { fetchOrders } from "@/core/orders/service/orderService";
import { tr } from "@/i18n";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { withNews } from "../liveOrders";
import { onOrderHeard } from "../ordersStore";
import { useMissedOrders } from "../useMissedOrders";
import { activeFilterCount, type HistoryFilters, historyFiltersToQuery, NO_FILTERS } from "./historyFilters";

const PAGE_SIZE = 30;
const SEARCH_DELAY_MS = 400;

export type StatusFilter = "all" | "completed" | "cancelled";
export type OriginFilter = "all" | "kiosk" | "manual";

interface HistoryRequest {
  page: number;
  search: string;
  status: StatusFilter;
  origin: OriginFilter;
  filters: HistoryFilters;
}

const STATUSES = { all: "ALL", completed: "COMPLETED", cancelled: "CANCELLED" } as const;
const ORIGINS = { all: "ALL", kiosk: "KIOSK", manual: "MANUAL" } as const;

const loadHistoryPage = (
  { page, search, status, origin, filters }: HistoryRequest,
  signal: AbortSignal,
): Promise<OrderPage> =>
  fetchOrders(page, PAGE_SIZE, search, signal, {
    status: STATUSES[status],
    origin: ORIGINS[origin],
    extra: historyFiltersToQuery(filters),
  });

const NOTHING: OrderPage = { orders: [], total: 0, page: 1, totalPages: 1, isLastSeen: false };

/** One page of all orders. Only the latest question is answered: what is asked in between is called off. */
export function useHistoryOrders() {
  const [request, setRequest] = useState<HistoryRequest>({
    page: 1,
    search: "",
    status: "all",
    origin: "all",
    filters: NO_FILTERS,
  });
  const [search, setSearch] = useState("");
  const [answer, setAnswer] = useState<{ request?: HistoryRequest; shown?: OrderPage | undefined }>({});
  /** Who waits for the list to be there, as the finger that pulled it down does. */
  const waiting = useRef<Array<() => void>>([]);

  useEffect(() => {
    const load = new AbortController();
    const heard: Order[] = [];
    const stopListening = onOrderHeard((order) => heard.push(order));

    const settle = (answered?: OrderPage) => {
      stopListening();
      if (load.signal.aborted) return;

      // The server may have answered before it changed what was heard meanwhile.
      const shown = answered && { ...answered, orders: heard.reduce(withNews, answered.orders) };
      // A page that could not come leaves the one before.
      setAnswer((before) => ({ request, shown: shown ?? before.shown }));
      for (const done of waiting.current.splice(0)) done();
    };

    loadHistoryPage(request, load.signal).then(settle, (error: unknown) => {
      if (!load.signal.aborted) toast(loadFailureText(error, tr("Erreur de chargement de l'historique")), "error");
      settle();
    });

    return () => {
      stopListening();
      load.abort();
    };
  }, [request]);

  // The list follows what happens on other tills; a new order comes with the next reading.
  useEffect(
    () =>
      onOrderHeard((order) =>
        setAnswer((before) => {
          const { shown } = before;
          const orders = shown ? withNews(shown.orders, order) : [];
          return shown && orders !== shown.orders ? { ...before, shown: { ...shown, orders } } : before;
        }),
      ),
    [],
  );
  useMissedOrders(() => setRequest((current) => ({ ...current })));
  // An offline sale that has arrived has its real number by now.
  useEffect(
    () =>
      ConnectionStore.subscribe(
        (state, previous) =>
          state.offlineQueue.length < previous.offlineQueue.length && setRequest((current) => ({ ...current })),
      ),
    [],
  );

  const isTyped = useRef(false);
  useEffect(() => {
    if (!isTyped.current) return undefined;
    const timer = setTimeout(
      () => setRequest((current) => ({ ...current, page: 1, search: search.trim() })),
      SEARCH_DELAY_MS,
    );

    return () => clearTimeout(timer);
  }, [search]);

  const ask = (change: Partial<HistoryRequest>) =>
    setRequest((current) => ({ ...current, search: search.trim(), ...change }));
  const { orders, total, totalPages, page: shownPage, isLastSeen } = answer.shown ?? NOTHING;
  const isLoading = answer.request !== request;
  // Who turns several pages at once counts from the one that is on its way.
  const page = isLoading ? request.page : shownPage;

  return {
    orders,
    /** Undefined while nobody can say how many there are. */
    total: answer.shown && !isLastSeen ? total : undefined,
    isLastSeen,
    page,
    totalPages,
    isLoading,
    /** Before the first list there is nothing to look at. */
    isFirstLoad: answer.shown === undefined && isLoading,
    /** There is no list, not an empty one. */
    hasFailed: answer.shown === undefined && !isLoading,
    /** Somebody looks for certain orders, if only with a first letter. */
    isSearching:
      search.trim() !== "" ||
      request.status !== "all" ||
      request.origin !== "all" ||
      activeFilterCount(request.filters) > 0,
    search,
    setSearch: (text: string) => {
      isTyped.current = true;
      setSearch(text);
    },
    status: request.status,
    setStatus: (status: StatusFilter) => ask({ status, page: 1 }),
    origin: request.origin,
    setOrigin: (origin: OriginFilter) => ask({ origin, page: 1 }),
    filters: request.filters,
    setFilters: (filters: HistoryFilters) => ask({ filters, page: 1 }),
    openPage: (wanted: number) => {
      if (wanted >= 1 && wanted <= totalPages && wanted !== page) ask({ page: wanted });
    },
    reload: () => ask({ page }),
    /** From the first page on; ends when the list is there. */
    refresh: () =>
      new Promise<void>((resolve) => {
        waiting.current.push(resolve);
        ask({ page: 1 });
      }),
  };
}

export type HistoryOrders = ReturnType<typeof useHistoryOrders>;
