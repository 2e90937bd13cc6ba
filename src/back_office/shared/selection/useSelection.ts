import { useState } from "react";
import { toggledIn } from "@/core/lib/toggled";

/** The records that were picked, in the order in which that happened. */
export function useSelection() {
  const [ids, setIds] = useState<ReadonlySet<string>>(new Set());

  return {
    ids,
    toggle: (id: string) => setIds((current) => toggledIn(current, id)),
    add: (more: readonly string[]) => setIds((current) => new Set([...current, ...more])),
    clear: () => setIds(new Set()),
  };
}
