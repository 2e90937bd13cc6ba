import { createContext, use } from "react";
import { guardedNavigate } from "@/ui/unsaved";

/** The sections that the person may open, for rows that lead to one. */
export const OfferedSectionsContext = createContext<ReadonlySet<string>>(new Set());

/** What a row that leads to a section does when tapped: nothing where nobody is offered the section. */
export function useSectionLink(
  go: (address: string) => void,
): (section: string, more?: string) => { onClick?: () => void } {
  const offered = use(OfferedSectionsContext);

  return (section, more = "") =>
    offered.has(section) ? { onClick: () => guardedNavigate(() => go(`/settings?section=${section}${more}`)) } : {};
}
