import { useCallback, useEffect, useRef, useState } from "react";
import { createQuestions } from "@/core/session/questions";
import type { TableBill } from "@/tables/store/billData";
import { fetchBillRequestedTableBills } from "@/tables/sync/tableBills";

const BILL_POLL_INTERVAL_MS = 10_000;

/** What the orders of a bill were found to cost together, and what the list said of it by then. */
interface FoundDue {
  id: string;
  due: number;
  listed?: number;
}

/**
 * Who asked for the bill in the waiters' app, read again and again while the screen is shown. A server may count the
 * tip or a discount otherwise than its orders do: with `noteDue` a bill shows what is really taken for it, until it
 * changes.
 */
export function useBillRequestedBills(): {
  bills: readonly TableBill[];
  error: boolean;
  refresh: () => Promise<void>;
  noteDue: (id: string, due: number) => void;
} {
  const [answer, setAnswer] = useState<{ bills: readonly TableBill[]; error: boolean }>({ bills: [], error: false });
  const ask = useRef(createQuestions());
  const found = useRef<FoundDue | null>(null);
  const noteDue = (id: string, due: number) => void (found.current = { id, due });

  const refresh = useCallback(async () => {
    const isNews = ask.current();
    const bills = await fetchBillRequestedTableBills().catch(() => null);
    // A slow answer must not bring back a bill that was paid meanwhile.
    if (!isNews()) return;

    const withDue = (bill: TableBill): TableBill => {
      const { current } = found;
      if (current?.id !== bill.id) return bill;
      current.listed ??= bill.remainingAmount;
      return current.listed === bill.remainingAmount ? { ...bill, remainingAmount: current.due } : bill;
    };

    setAnswer((known) => (bills ? { bills: bills.map(withDue), error: false } : { ...known, error: true }));
  }, []);

  useEffect(() => {
    void refresh();
    const timer = setInterval(() => void refresh(), BILL_POLL_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [refresh]);
  return { ...answer, refresh, noteDue };
}
