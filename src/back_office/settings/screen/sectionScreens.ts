import { type LazyComponent, lazyComponent } from "@/ui/page/lazyComponent";

/** What each settings section shows, fetched when it is opened. Null: nobody is offered the section. */
export const SECTION_SCREENS = {
  caisse: lazyComponent(() => import("../general/GeneralSection").then((module) => module.GeneralSection)),
  appareils: null,
  impression: lazyComponent(() => import("../printing/PrinterSection").then((module) => module.PrinterSection)),
  zones: lazyComponent(() => import("../printing/PrinterSection").then((module) => module.PreparationZonesSection)),
  suivi: null,
  integrations: null,
  paiement: null,
  comptabilite: null,
  livraison: null,
  menu: null,
  ventes: null,
  fidelite: lazyComponent(() => import("../../customers/LoyaltyAndGroupsSection").then((module) => module.LoyaltyAndGroupsSection)),
  groupes: lazyComponent(() => import("../../customers/groups/CustomerGroupsSection").then((module) => module.CustomerGroupsSection)),
  tables: null,
  statistiques: null,
  borne: lazyComponent(() => import("../../kiosks/display/KioskSettings").then((module) => module.KioskSettings)),
  equipe: lazyComponent(() => import("../../team/rights/TeamSection").then((module) => module.TeamSection)),
  systeme: lazyComponent(() => import("../account/SystemSection").then((module) => module.SystemSection)),
  aide: lazyComponent(() => import("../account/HelpSection").then((module) => module.HelpSection)),
  langue: lazyComponent(() => import("../account/LanguageSection").then((module) => module.LanguageSection)),
  reservation: lazyComponent(() => import("../account/ReservationSection").then((module) => module.ReservationSection)),
  etablissement: null,
} satisfies Record<string, LazyComponent | null>;
