import { STOCK_SECTIONS } from "../src/back_office/stock/stockPlace";
import { press, type Screen } from "./screens";

const SETTINGS = ["caisse", "appareils", "impression", "zones", "suivi", "integrations", "paiement", "comptabilite", "livraison", "menu", "ventes", "fidelite", "groupes", "tables", "statistiques", "borne", "equipe", "systeme", "aide", "langue", "reservation", "etablissement"];

const MENU = ["overview", "menus&subtab=menus", "menus&subtab=specials", "formulas", "categorization&subtab=categories", "categorization&subtab=subcategories", "articles&subtab=articles", "articles&subtab=items", "customizations&subtab=options", "customizations&subtab=offers", "customizations&subtab=upsell"];

const STATS = ["overview", "products", "payments", "hours", "customers", "offers", "operations", "reports", "fiscal", "history"];

export const BACK_OFFICE: readonly Screen[] = [
  { name: "more", address: "/more" },
  { name: "help", address: "/help" },
  { name: "about", address: "/about" },
  ...MENU.map((place) => ({ name: `menu ${place}`, address: `/menu?section=${place}` })),
  ...STOCK_SECTIONS.map((section) => ({ name: `stock ${section}`, address: `/stock?section=${section}` })),
  ...["customers", "groups", "loyalty"].map((tab) => ({ name: `customers ${tab}`, address: `/customers?tab=${tab}` })),
  { name: "customers campaigns", address: "/customers?tab=loyalty", open: press(["button", "Campagnes"]) },
  ...STATS.map((tab) => ({ name: `stats ${tab}`, address: `/stats?tab=${tab}` })),
  ...["employees", "roles", "performance"].map((tab) => ({ name: `team ${tab}`, address: `/team?tab=${tab}` })),
  { name: "kiosks", address: "/kiosks" },
  ...["Profils", "Visuels", "Pilotage"].map((tab) => ({ name: `kiosks ${tab}`, address: "/kiosks", open: press(["tab", tab]) })),
  { name: "settings", address: "/settings" },
  ...SETTINGS.map((section) => ({ name: `settings ${section}`, address: `/settings?section=${section}` })),
];
