import { useEffect, useState } from "react";
import { createQuestions } from "@/core/session/questions";
import type { TableBill } from "@/tables/store/billData";
import { fetchActiveTableBills } from "@/tables/sync/tableBills";

const POLL_MS = 10_000;

const ask = createQuestions();

/** The tables that waiters serve with their app. A read that fails leaves what was known. */
export function useActiveTableBills(): readonly TableBill[] {
  const [bills, setBills] = useState<readonly TableBill[]>([]);
  useEffect(() => {
    const poll = async () => {
      const isNews = ask();
      const next = await fetchActiveTableBills().catch(() => null);
      // A slow answer must not bring back what a later one has ended.
      if (!next || !isNews()) return;
      setBills((current) => (JSON.stringify(current) === JSON.stringify(next) ? current : next));
    };

    void poll();
    const timer = setInterval(() => void poll(), POLL_MS);
    return () => clearInterval(timer);
  }, []);
  return bills;
}
