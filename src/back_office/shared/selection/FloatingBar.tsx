import type { ReactNode } from "react";
import { LateBar } from "@/ui/kit";

/** One of the bars that float over the foot of a list, one above the other. */
export const FloatingBar = ({ label, children }: { label: string; children: ReactNode }) => (
  <LateBar
    label={label}
    className="flex flex-wrap items-center justify-center gap-2 rounded-lg border border-border bg-surface p-2 shadow-float"
    entrance="animate-rise-in"
  >
    {children}
  </LateBar>
);
