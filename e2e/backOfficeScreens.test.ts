import { STOCK_SECTIONS } from "../src/back_office/stock/stockPlace";
import { checkAccessibility } from "./accessibility";
import { press, type Screen } from "./screens";

const SETTINGS = [
  "caisse",
  "appareils",
  "impression",
  "zones",
  "suivi",
  "integrations",
  "paiement",
  "comptabilite",
  "livraison",
  "menu",
  "ventes",
  "fidelite",
  "groupes",
  "tables",
  "statistiques",
  "borne",
  "equipe",
  "systeme",
  "aide",
  "langue",
  "reservation",
  "etablissement",
];

const MENU = [
  "overview",
  "menus&subtab=menus",
  "menus&subtab=specials",
  "formulas",
  "categorization&subtab=categories",
  "categorization&subtab=subcategories",
  "articles&subtab=articles",
  "articles&subtab=items",
  "customizations&subtab=options",
  "customizations&subtab=offers",
  "customizations&subtab=upsell",
];

const STATS = [
  "overview",
  "products",
  "payments",
  "hours",
  "customers",
  "offers",
  "operations",
  "reports",
  "fiscal",
  "history",
];

const editor = (name: string, address: string, ...path: Parameters<typeof press>): Screen => ({
  name: `editor of ${name}`,
  address,
  open: press(...path),
});

const PRODUCTS = "/menu?section=articles&subtab=articles";
const PRODUCT_TABS = ["Prix", "Options", "Allergènes", "Stock", "Traductions"];
const TERRINE = ["button", "Terrine"] as const;

/** What opens from a page to change one thing. */
const EDITORS: readonly Screen[] = [
  editor("a menu", "/menu?section=menus&subtab=menus", ["button", "Nouveau menu"]),
  editor("a special", "/menu?section=menus&subtab=specials", ["button", "Nouveau plat du jour"]),
  editor("a formula", "/menu?section=formulas", ["button", "Nouvelle formule"]),
  editor("an X for Y", "/menu?section=formulas", ["button", "X acheté = Y offert"]),
  editor("a discount", "/menu?section=formulas", ["button", "Remise en %"]),
  editor("a category", "/menu?section=overview", ["button", "Modifier la categorie"]),
  editor("a new category", "/menu?section=categorization&subtab=categories", ["button", "Ajouter"]),
  editor("a new product", PRODUCTS, ["button", "Nouveau produit"]),
  editor("a product", PRODUCTS, [...TERRINE]),
  ...PRODUCT_TABS.map((tab) => editor(`a product ${tab}`, PRODUCTS, [...TERRINE], ["tab", tab])),
  editor("photos", PRODUCTS, ["button", "Photos en masse"]),
  editor("an item", "/menu?section=articles&subtab=items", ["button", "Nouvel item"]),
  editor("an option group", "/menu?section=customizations&subtab=options", ["button", "Cuisson"]),
  editor("a new option group", "/menu?section=customizations&subtab=options", ["button", "Creer une personnalisation"]),
  editor("an offer", "/menu?section=customizations&subtab=offers", ["button", "Nouvelle offre"]),
  editor("an upsell rule", "/menu?section=customizations&subtab=upsell", ["button", "Nouvelle règle"]),
  editor("an import", "/menu?section=overview", ["button", "Importer"]),
  editor("a stock entry", "/stock?section=movements", ["button", "Entrée de stock"]),
  editor("a count", "/stock?section=overview", ["button", "Bacon"]),
  editor("a supplier", "/stock?section=suppliers", ["button", "Nouveau fournisseur"]),
  editor("a customer", "/customers", ["button", "Nouveau client"]),
  editor("a customer's file", "/customers", ["button", "Voir la fiche complète"]),
  editor("a customer group", "/customers?tab=groups", ["button", "Nouveau groupe"]),
  editor("a campaign", "/customers?tab=loyalty", ["button", "Campagnes"], ["button", "Lancer une campagne"]),
  editor("a new cashier", "/team", ["button", "Ajouter un caissier"]),
  editor("a member", "/team/members/lea"),
  editor("a new kiosk", "/kiosks", ["button", "Connecter une borne"]),
  editor("a kiosk profile", "/kiosks", ["tab", "Profils"], ["button", "Nouveau profil"]),
  editor("a slide", "/kiosks", ["tab", "Visuels"], ["button", "Ajouter un visuel"]),
];

checkAccessibility([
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
  ...["Profils", "Visuels", "Pilotage"].map((tab) => ({
    name: `kiosks ${tab}`,
    address: "/kiosks",
    open: press(["tab", tab]),
  })),
  ...EDITORS,
  { name: "settings", address: "/settings" },
  ...SETTINGS.map((section) => ({ name: `settings ${section}`, address: `/settings?section=${section}` })),
  // Last: it stays open over every page.
  editor("the assistant", "/more", ["button", "Ouvrir l'assistant VARNO IA"]),
]);
