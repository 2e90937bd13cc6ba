import { useEffect } from "react";
import { isUnderWay, withoutOtherWindows } from "@/core/lib/windowLock";

const lockOf = (tableId: string) => `table_screen_${tableId}`;

/** Whether a window of this till shows the screen of this table. */
export const isTableOpen = (tableId: string): boolean => isUnderWay(lockOf(tableId));

/** Says that this window shows it. */
export function useTableOpen(tableId: string): void {
  useEffect(() => {
    let leave = () => undefined as void;
    const isLeft = new Promise<void>((resolve) => {
      leave = resolve;
    });

    void withoutOtherWindows(lockOf(tableId), () => isLeft);
    return leave;
  }, [tableId]);
}
