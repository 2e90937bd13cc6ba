import { useCallback, useEffect, useRef, useState } from "react";
import { createQuestions } from "@/core/session/questions";
import { fetchBillRequestedTableBills } from "@/tables/sync/tableBills";
import type { TableBill } from "@/tables/store/billData";

const BILL_POLL_INTERVAL_MS = 10_000;

/** Who asked for the bill in the waiters' app, read again and again while the screen is shown. */
export function useBillRequestedBills(): { bills: readonly TableBill[]; error: boolean; refresh: () => Promise<void> } {
  const [answer, setAnswer] = useState<{ bills: readonly TableBill[]; error: boolean }>({ bills: [], error: false });
  const ask = useRef(createQuestions());

  const refresh = useCallback(async () => {
    const isNews = ask.current();
    const bills = await fetchBillRequestedTableBills().catch(() => null);
    // A slow answer must not bring back a bill that was paid meanwhile.
    if (!isNews()) return;
    setAnswer((known) => (bills ? { bills, error: false } : { ...known, error: true }));
  }, []);

  useEffect(() => {
    void refresh();
    const timer = setInterval(() => void refresh(), BILL_POLL_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [refresh]);
  return { ...answer, refresh };
}
