import { useEffect, useState } from "react";
import { useCustomerApiClient } from "@/customers/client/customerApiClient";
import { listCustomers } from "@/customers/customerService";
import type { AcquisitionSource } from "@/customers/records";
import { useLoaded } from "@/ui/page/useLoaded";

const PAGE_SIZE = 20;
const TYPING_MS = 300;

export type SourceFilter = "all" | AcquisitionSource;

/** One page of the customers that are searched for, twenty at a time. */
export function useCustomersPage(initialSearch: string) {
  const client = useCustomerApiClient();
  const [search, setSearch] = useState(initialSearch);
  /** What the list shows: the text once nobody types any more. */
  const [question, setQuestion] = useState<{ search: string; source: SourceFilter; page: number }>({
    search: initialSearch,
    source: "all",
    page: 1,
  });

  useEffect(() => {
    if (search === question.search) return;
    const timer = setTimeout(() => setQuestion((current) => ({ ...current, search, page: 1 })), TYPING_MS);
    return () => clearTimeout(timer);
  }, [search, question.search]);

  const { source, page } = question;
  const customers = useLoaded(
    JSON.stringify(question),
    () =>
      listCustomers(client, {
        search: question.search,
        limit: PAGE_SIZE,
        page,
        ...(source === "all" ? {} : { source }),
      }),
    { keepsLast: true },
  );

  return {
    search,
    setSearch,
    source,
    setSource: (next: SourceFilter) => setQuestion({ search, source: next, page: 1 }),
    page,
    setPage: (next: number) => setQuestion((current) => ({ ...current, page: next })),
    customers,
    /** After a change: from the first page, on which it shows. */
    restart: () => {
      if (page === 1) customers.reload();
      else setQuestion((current) => ({ ...current, page: 1 }));
    },
  };
}
