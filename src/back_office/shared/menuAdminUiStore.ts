import { createStore } from "zustand/vanilla";
import { onLogout } from "@/core/session/restaurantSession";

export const MENU_SECTIONS = ["overview", "menus", "formulas", "categorization", "articles", "customizations"] as const;
export type MenuSection = (typeof MENU_SECTIONS)[number];

export type CreateKind = "menu" | "category" | "subcategory" | "article" | "customization";

interface MenuAdminUiState {
  section: MenuSection;
  /** The text of the toolbar's search, which every tab filters by. */
  search: string;
  /** Lists can be reordered by dragging. */
  organizeMode: boolean;
  /** A new order is on its way to the server. */
  isReordering: boolean;
  /** The menu whose articles and prices are shown. */
  filterMenuId: string | null;
  /** A form that one screen asks another to open. */
  createIntent: { id: number; kind: CreateKind } | null;
  editMenuIntent: { id: number; menuId: string } | null;
  setSection: (section: MenuSection) => void;
  setSearch: (search: string) => void;
  toggleOrganize: () => void;
  setOrganize: (organizeMode: boolean) => void;
  setReordering: (isReordering: boolean) => void;
  setFilterMenuId: (filterMenuId: string | null) => void;
  requestCreate: (kind: CreateKind) => void;
  /** With the id of an older request this leaves the newer one in place. */
  clearCreateIntent: (id?: number) => void;
  requestEditMenu: (menuId: string) => void;
  clearEditMenuIntent: (id?: number) => void;
}

const START = {
  section: "overview",
  search: "",
  organizeMode: false,
  isReordering: false,
  filterMenuId: null,
  createIntent: null,
  editMenuIntent: null,
} as const;

const isOver = (intent: { id: number } | null, id: number | undefined) => id === undefined || intent?.id === id;

/** What the tabs of the menu page share of the screen. */
export const menuAdminUiStore = createStore<MenuAdminUiState>()((set) => ({
  ...START,
  setSection: (section) => set({ section, organizeMode: false }),
  setSearch: (search) => set({ search }),
  toggleOrganize: () => set(({ organizeMode }) => ({ organizeMode: !organizeMode })),
  setOrganize: (organizeMode) => set({ organizeMode }),
  setReordering: (isReordering) => set({ isReordering }),
  setFilterMenuId: (filterMenuId) => set({ filterMenuId }),
  requestCreate: (kind) =>
    set(({ createIntent }) => ({ createIntent: { id: (createIntent?.id ?? 0) + 1, kind }, organizeMode: false })),
  clearCreateIntent: (id) => set(({ createIntent }) => (isOver(createIntent, id) ? { createIntent: null } : {})),
  requestEditMenu: (menuId) =>
    set(({ editMenuIntent }) => ({
      editMenuIntent: { id: (editMenuIntent?.id ?? 0) + 1, menuId },
      section: "menus",
      organizeMode: false,
    })),
  clearEditMenuIntent: (id) =>
    set(({ editMenuIntent }) => (isOver(editMenuIntent, id) ? { editMenuIntent: null } : {})),
}));

/** A menu of one restaurant filters nothing in another. */
onLogout(() => menuAdminUiStore.setState(START));
