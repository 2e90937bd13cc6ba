import type { ReactNode } from "react";

/** Where the bars of a list float: over its foot, above the till's own navigation and its round buttons. */
export const FloatingBars = ({ children }: { children: ReactNode }) => (
  <div className="pointer-events-none absolute inset-x-2 bottom-[calc(var(--caisse-bottom-nav-clearance,0px)+var(--floating-row)+12px)] z-10 flex flex-col items-center gap-2 *:pointer-events-auto">
    {children}
  </div>
);
