import type { ReactNode } from "react";

/** A question about all that is selected. A search may hide what was picked before it. */
export const withNames = (question: string, selected: ReadonlyArray<{ name: string }>): ReactNode => (
  <>
    {question}
    <strong className="mt-2 block max-h-40 overflow-y-auto">{selected.map(({ name }) => name).join(", ")}</strong>
  </>
);
