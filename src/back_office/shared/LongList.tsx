import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { isEditableTarget } from "@/ui/keyboard";

interface LongListProps<Item> {
  items: readonly Item[];
  /** What scrolls the list, with all that stands above it. */
  scroller: RefObject<HTMLElement | null>;
  heightOf: (item: Item) => number;
  renderRow: (item: Item) => ReactNode;
}

/** Thousands of rows, of which only those in view exist, and the one in which somebody types. */
export function LongList<Item extends { id: string }>({ items, scroller, heightOf, renderRow }: LongListProps<Item>) {
  const list = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  useLayoutEffect(() => setTop(list.current?.offsetTop ?? 0), [items]);
  const [typedId, setTypedId] = useState<string>();

  const heightAt = (index: number) => {
    const item = items[index];
    return item ? heightOf(item) : 0;
  };

  // oxlint-disable-next-line react/incompatible-library -- what it gives back is used here and nowhere else
  const rows = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller.current,
    estimateSize: heightAt,
    overscan: 6,
    scrollMargin: top,
    useFlushSync: false,
    getItemKey: (index) => items[index]?.id ?? index,
    rangeExtractor: (range) => {
      const shown = defaultRangeExtractor(range);
      const typed = items.findIndex(({ id }) => id === typedId);
      // A count is saved when its field is left: scrolled out of the list, the field would go without that. It keeps
      // its place among the rows, since one that is moved loses the focus.
      return typed < 0 || shown.includes(typed) ? shown : [...shown, typed].sort((a, b) => a - b);
    },
  });

  return (
    <div ref={list} className="relative" style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().map(({ key, index, start }) => {
        const item = items[index];

        return (
          item && (
            <div
              key={key}
              className="absolute inset-x-0 top-0"
              style={{ transform: `translateY(${start - top}px)` }}
              onFocus={({ target }) => isEditableTarget(target) && setTypedId(item.id)}
            >
              {renderRow(item)}
            </div>
          )
        );
      })}
    </div>
  );
}
