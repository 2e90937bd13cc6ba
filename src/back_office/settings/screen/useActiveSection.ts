import { useState } from "react";
import { useLocation } from "react-router";
import { isSettingsSectionId, type SettingsEntry, type SettingsSectionId } from "./sections";

interface ActiveSection {
  active: SettingsEntry | undefined;
  isOpen: boolean;
  /** Another one each time that a section is asked for: it then opens at its beginning, also when it is open already. */
  visit: string;
}

/** The section that the address asks for, as long as the person may see it; else the first one. */
export function useActiveSection(visible: readonly SettingsEntry[]): ActiveSection {
  const { search, key } = useLocation();
  const asked = new URLSearchParams(search).get("section");
  const [seen, setSeen] = useState<string>();
  const [visit, setVisit] = useState(key);
  const [activeId, setActiveId] = useState<SettingsSectionId>("caisse");
  const isAskedNow = key !== seen && isSettingsSectionId(asked);
  const id = isAskedNow ? asked : activeId;
  const active = visible.find((section) => section.id === id) ?? visible[0];
  if (key !== seen) setSeen(key);
  if (isAskedNow && visit !== key) setVisit(key);
  if (active && active.id !== activeId) setActiveId(active.id);
  return { active, isOpen: isSettingsSectionId(asked), visit: isAskedNow ? key : visit };
}
