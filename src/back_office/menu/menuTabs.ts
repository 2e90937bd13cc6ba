import type { MenuCounts } from "@/back_office/shared/catalogue/menuOverview";
import { type CreateKind, MENU_SECTIONS, type MenuSection } from "@/back_office/shared/menuAdminUiStore";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { getPermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { type LazyComponent, lazyComponent } from "@/ui/page/lazyComponent";

export interface MenuTab {
  section: MenuSection;
  /** A section with one tab alone gives it no id, and shows no switcher. */
  id?: string;
  label?: () => string;
  count?: keyof MenuCounts;
  /** Begins anew when an import or a bulk tool has changed the catalogue. */
  remounts?: boolean;
  component: LazyComponent;
  /** Whose tab it is, where that is not the right to the menu. */
  right?: PermissionKey;
}

const tree = (variant: "overview" | "parents-only" | "children-only") =>
  lazyComponent(() => import("./tree/CategoriesTab").then((module) => module.treeTab(variant)));

/** Every tab of the menu page, fetched when it is first shown. A section without any is not offered. */
export const MENU_TABS: readonly MenuTab[] = [
  { section: "overview", remounts: true, component: tree("overview") },
  {
    section: "menus",
    id: "menus",
    label: () => tr("Menus"),
    count: "menus",
    remounts: true,
    component: lazyComponent(() => import("./menus/MenusTab").then((module) => module.MenusTab)),
  },
  {
    section: "menus",
    id: "specials",
    label: () => tr("Plats du jour"),
    count: "specials",
    component: lazyComponent(() =>
      import("@/back_office/options/specials/DailySpecialsTab").then((module) => module.DailySpecialsTab),
    ),
  },
  {
    section: "formulas",
    component: lazyComponent(() =>
      import("@/back_office/options/formulas/FormulaRulesTab").then((module) => module.FormulaRulesTab),
    ),
  },
  {
    section: "categorization",
    id: "categories",
    label: () => tr("Categories"),
    count: "categories",
    remounts: true,
    component: tree("parents-only"),
  },
  {
    section: "categorization",
    id: "subcategories",
    label: () => tr("Sous-categories"),
    count: "subcategories",
    remounts: true,
    component: tree("children-only"),
  },
  {
    section: "articles",
    id: "articles",
    label: () => tr("Produits"),
    count: "articles",
    remounts: true,
    component: lazyComponent(() => import("./articles/ArticlesTab").then((module) => module.ArticlesTab)),
  },
  {
    section: "articles",
    id: "items",
    label: () => tr("Composants"),
    count: "items",
    component: lazyComponent(() =>
      import("@/back_office/options/items/CatalogTab").then((module) => module.CatalogTab),
    ),
  },
  {
    section: "customizations",
    id: "options",
    label: () => tr("Options"),
    count: "options",
    component: lazyComponent(() =>
      import("@/back_office/options/groups/OptionsTab").then((module) => module.OptionsTab),
    ),
  },
  {
    section: "customizations",
    id: "offers",
    label: () => tr("Offres"),
    count: "offers",
    remounts: true,
    component: lazyComponent(() => import("@/back_office/options/offers/OffersTab").then((module) => module.OffersTab)),
    right: "manage_offers",
  },
  {
    section: "customizations",
    id: "upsell",
    label: () => tr("Upsell"),
    count: "upsellRules",
    remounts: true,
    component: lazyComponent(() => import("@/back_office/options/upsell/UpsellTab").then((module) => module.UpsellTab)),
    right: "manage_offers",
  },
];

export const tabsOf = (section: MenuSection): MenuTab[] =>
  MENU_TABS.filter((tab) => tab.section === section && getPermissions().can(tab.right ?? "manage_menu"));

/** Those with a tab for this person. */
export const offeredSections = (): MenuSection[] => MENU_SECTIONS.filter((section) => tabsOf(section).length > 0);

/** The tab that the address names, else the section's first. */
export const shownTab = (section: MenuSection, id: string | null): MenuTab | undefined =>
  tabsOf(section).find((tab) => tab.id === id) ?? tabsOf(section)[0];

/** Where each kind of record is created. */
export const CREATE_PLACES: Record<CreateKind, { section: MenuSection; tab: string }> = {
  menu: { section: "menus", tab: "menus" },
  category: { section: "categorization", tab: "categories" },
  subcategory: { section: "categorization", tab: "subcategories" },
  article: { section: "articles", tab: "articles" },
  customization: { section: "customizations", tab: "options" },
};
