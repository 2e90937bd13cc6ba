import { useCallback, useEffect } from "react";
import { useSearchParams } from "react-router";
import { useStore } from "zustand";
import { MENU_SECTIONS, menuAdminUiStore, type MenuSection } from "@/back_office/shared/menuAdminUiStore";
import { CREATE_PLACES, type MenuTab, offeredSections, shownTab } from "./menuTabs";

const isSection = (value: string | null): value is MenuSection => MENU_SECTIONS.some((section) => section === value);

/** Which section and tab the page shows: its address says so, for links from elsewhere and for a reload. */
export function useMenuPlace(): {
  section: MenuSection;
  tab: MenuTab | undefined;
  show: (section: MenuSection, tab?: string) => void;
} {
  const [params, setParams] = useSearchParams();
  const wanted = useStore(menuAdminUiStore, (state) => state.section);
  const createIntent = useStore(menuAdminUiStore, (state) => state.createIntent);
  const editMenuIntent = useStore(menuAdminUiStore, (state) => state.editMenuIntent);

  const show = useCallback(
    (next: MenuSection, tab?: string) => {
      menuAdminUiStore.getState().setSection(next);
      setParams(tab ? { section: next, subtab: tab } : { section: next }, { replace: true });
    },
    [setParams],
  );

  const named = params.get("section");
  // Links from elsewhere name some tabs in an older way.
  const namedTab = params.get("subtab") ?? params.get("tab");
  useEffect(() => {
    if (isSection(named)) menuAdminUiStore.getState().setSection(named);
  }, [named, namedTab]);
  useEffect(() => {
    if (!createIntent) return;
    const place = CREATE_PLACES[createIntent.kind];
    show(place.section, place.tab);
  }, [createIntent, show]);
  useEffect(() => {
    if (editMenuIntent) show("menus", "menus");
  }, [editMenuIntent, show]);

  const offered = offeredSections();
  const section = offered.includes(wanted) ? wanted : (offered[0] ?? wanted);
  return { section, tab: shownTab(section, namedTab), show };
}
