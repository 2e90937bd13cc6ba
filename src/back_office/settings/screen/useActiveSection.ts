import { useState } from "react";
import { useLocation } from "react-router";
import { isSettingsSectionId, type SettingsEntry, type SettingsSectionId } from "./sections";

/** The section that the address asks for, as long as the person may see it; else the first one. */
export function useActiveSection(visible: readonly SettingsEntry[]): { active: SettingsEntry | undefined; isOpen: boolean } {
  const { search } = useLocation();
  const asked = new URLSearchParams(search).get("section");
  const [seen, setSeen] = useState<string>();
  const [activeId, setActiveId] = useState<SettingsSectionId>("caisse");
  let id = activeId;
  if (search !== seen && isSettingsSectionId(asked)) id = asked;
  const active = visible.find((section) => section.id === id) ?? visible[0];
  if (search !== seen) setSeen(search);
  if (active && active.id !== activeId) setActiveId(active.id);
  return { active, isOpen: isSettingsSectionId(asked) };
}
