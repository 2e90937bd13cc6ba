import { useState } from "react";
import { useLocation } from "react-router";
import { isSettingsSectionId, type SettingsEntry, type SettingsSectionId } from "./sections";

interface ActiveSection {
  active: SettingsEntry | undefined;
  isOpen: boolean;
  /**
   * Another one each time that a section is asked for: it then opens at its beginning, also when it is open already.
   */
  visit: string;
}

/** The section that the address asks for, as long as the person may see it; else the first one. */
export function useActiveSection(visible: readonly SettingsEntry[]): ActiveSection {
  const { search, key } = useLocation();
  // An address that somebody typed has no key of its own.
  const now = `${key} ${search}`;
  const asked = new URLSearchParams(search).get("section");
  const [seen, setSeen] = useState<string>();
  const [visit, setVisit] = useState(now);
  const [activeId, setActiveId] = useState<SettingsSectionId>("caisse");
  const isAskedNow = now !== seen && isSettingsSectionId(asked);
  const id = isAskedNow ? asked : activeId;
  const active = visible.find((section) => section.id === id) ?? visible[0];
  if (now !== seen) setSeen(now);
  if (isAskedNow && visit !== now) setVisit(now);
  if (active && active.id !== activeId) setActiveId(active.id);
  return { active, isOpen: isSettingsSectionId(asked), visit: isAskedNow ? now : visit };
}
