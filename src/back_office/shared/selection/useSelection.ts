import { useState } from "react";

/** The records that were picked, in the order in which that happened. */
export function useSelection() {
  const [ids, setIds] = useState<ReadonlySet<string>>(new Set());

  return {
    ids,
    toggle: (id: string) =>
      setIds((current) => {
        const next = new Set(current);
        if (!next.delete(id)) next.add(id);
        return next;
      }),
    add: (more: readonly string[]) => setIds((current) => new Set([...current, ...more])),
    clear: () => setIds(new Set()),
  };
}
