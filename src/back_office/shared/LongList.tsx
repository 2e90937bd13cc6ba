import { useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, type RefObject, useLayoutEffect, useRef, useState } from "react";

interface LongListProps<Item> {
  items: readonly Item[];
  /** What scrolls the list, with all that stands above it. */
  scroller: RefObject<HTMLElement | null>;
  heightOf: (item: Item) => number;
  renderRow: (item: Item) => ReactNode;
}

/** Thousands of rows, of which only those in view exist. */
export function LongList<Item extends { id: string }>({ items, scroller, heightOf, renderRow }: LongListProps<Item>) {
  const list = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  useLayoutEffect(() => setTop(list.current?.offsetTop ?? 0), [items]);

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
  });

  return (
    <div ref={list} className="relative" style={{ height: rows.getTotalSize() }}>
      {rows.getVirtualItems().map(({ key, index, start }) => {
        const item = items[index];

        return (
          item && (
            <div key={key} className="absolute inset-x-0 top-0" style={{ transform: `translateY(${start - top}px)` }}>
              {renderRow(item)}
            </div>
          )
        );
      })}
    </div>
  );
}
