import { useEffect, useRef, useState } from "react";
import { type CustomerDisplayItem, EMPTY_DISPLAY_STATE, findChangedLine, findGrownLine } from "./displayState";

const NOTICE_MS = 2500;

interface Notice {
  item: CustomerDisplayItem;
  compact: boolean;
}

interface CartChangeOptions {
  /** The customer is at something else: what the cashier adds is said in a corner. */
  isDocked: boolean;
  onEmptied: () => void;
}

/** Which line the customer's eye is led to, and what the cashier has just added. */
export function useCartChanges(
  items: CustomerDisplayItem[],
  options: CartChangeOptions,
): { highlightedId: string | undefined; notice: Notice | undefined } {
  const [highlightedId, setHighlightedId] = useState<string>();
  const [notice, setNotice] = useState<Notice>();
  const previous = useRef(items);
  const latest = useRef(options);
  useEffect(() => {
    latest.current = options;
  });

  useEffect(() => {
    const before = previous.current;
    previous.current = items;
    const changed = findChangedLine(before, items);
    if (changed !== undefined) setHighlightedId(changed);
    // What a screen finds when it starts was not added just now.
    const grown = before === EMPTY_DISPLAY_STATE.items ? undefined : findGrownLine(before, items);
    if (grown && !grown.addedByCustomer) setNotice({ item: grown, compact: latest.current.isDocked });
    if (before.length > 0 && items.length === 0) latest.current.onEmptied();
  }, [items]);

  useEffect(() => {
    if (!notice) return undefined;
    const end = setTimeout(() => setNotice(undefined), NOTICE_MS);
    return () => clearTimeout(end);
  }, [notice]);
  return { highlightedId, notice };
}
