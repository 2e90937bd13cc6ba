import type { ReactNode } from "react";

/**
 * A question about all that is selected. What was picked first stands first: a search may hide it by now, and nobody
 * reads seventy names.
 */
export const withNames = (question: string, selected: ReadonlyArray<{ name: string }>): ReactNode => (
  <>
    {question}
    <span className="mt-2 block max-h-40 overflow-y-auto overscroll-contain text-main">
      {selected.map(({ name }, place) => (
        <span key={place} className="block truncate">
          {name}
        </span>
      ))}
    </span>
  </>
);
