/**
 * What newer browsers know by themselves. Many an iPad gets no Safari beyond 15 or 16: without these it opens the till,
 * and fails in the middle of a table or of the settings.
 */
const fill = (holder: object, missing: Record<string, unknown>) => {
  for (const [name, value] of Object.entries(missing))
    if (!(name in holder)) Object.defineProperty(holder, name, { value, writable: true, configurable: true });
};

const changed = (list: readonly unknown[], change: (copy: unknown[]) => void): unknown[] => {
  const copy = [...list];
  change(copy);
  return copy;
};

fill(Array.prototype, {
  toReversed(this: unknown[]) {
    return changed(this, (copy) => copy.reverse());
  },
  toSorted(this: unknown[], compare?: (a: unknown, b: unknown) => number) {
    return changed(this, (copy) => copy.sort(compare));
  },
  toSpliced(this: unknown[], ...change: [number, number, ...unknown[]]) {
    return changed(this, (copy) => copy.splice(...change));
  },
  with(this: unknown[], index: number, value: unknown) {
    return changed(this, (copy) => copy.splice(index, 1, value));
  },
});

fill(URL, {
  canParse: (address: string, base?: string) => {
    try {
      return Boolean(new URL(address, base));
    } catch {
      return false;
    }
  },
});

fill(AbortSignal, {
  timeout: (ms: number) => {
    const ending = new AbortController();
    setTimeout(() => ending.abort(new DOMException("It took too long", "TimeoutError")), ms);
    return ending.signal;
  },
});

fill(Element.prototype, {
  // Under the lock a dialog waits, hidden: it would be the one that is open.
  checkVisibility(this: Element) {
    return this.getClientRects().length > 0;
  },
});
