import { type LazyComponent, lazyComponent } from "@/ui/page/lazyComponent";

/** What each settings section shows, fetched when it is opened. */
export const SECTION_SCREENS = {
  caisse: lazyComponent(() => import("../general/GeneralSection").then((module) => module.GeneralSection)),
  appareils: lazyComponent(() => import("../devices/DevicesSection").then((module) => module.DevicesSection)),
  impression: lazyComponent(() => import("../printing/PrinterSection").then((module) => module.PrinterSection)),
  zones: lazyComponent(() => import("../printing/PrinterSection").then((module) => module.PreparationZonesSection)),
  suivi: lazyComponent(() => import("../devices/LiveTrackingSection").then((module) => module.LiveTrackingSection)),
  integrations: lazyComponent(() =>
    import("../integrations/IntegrationsSection").then((module) => module.IntegrationsSection),
  ),
  paiement: lazyComponent(() => import("../terminal/TPESection").then((module) => module.TPESection)),
  comptabilite: lazyComponent(() =>
    import("../integrations/AccountingSection").then((module) => module.AccountingSection),
  ),
  livraison: lazyComponent(() => import("../delivery/DeliverySection").then((module) => module.DeliverySection)),
  menu: lazyComponent(() => import("../menu/MenuSettingsSection").then((module) => module.MenuSettingsSection)),
  ventes: lazyComponent(() => import("../sales/SalesSettings").then((module) => module.SalesSettings)),
  fidelite: lazyComponent(() =>
    import("../../customers/LoyaltyAndGroupsSection").then((module) => module.LoyaltyAndGroupsSection),
  ),
  groupes: lazyComponent(() =>
    import("../../customers/groups/CustomerGroupsSection").then((module) => module.CustomerGroupsSection),
  ),
  tables: lazyComponent(() => import("../tables/TablesSection").then((module) => module.TablesSection)),
  statistiques: lazyComponent(() => import("../reports/ReportSettings").then((module) => module.ReportSettings)),
  borne: lazyComponent(() => import("../../kiosks/display/KioskSettings").then((module) => module.KioskSettings)),
  equipe: lazyComponent(() => import("../../team/rights/TeamSection").then((module) => module.TeamSection)),
  systeme: lazyComponent(() => import("../account/SystemSection").then((module) => module.SystemSection)),
  aide: lazyComponent(() => import("../account/HelpSection").then((module) => module.HelpSection)),
  langue: lazyComponent(() => import("../account/LanguageSection").then((module) => module.LanguageSection)),
  reservation: lazyComponent(() => import("../account/ReservationSection").then((module) => module.ReservationSection)),
  etablissement: lazyComponent(() =>
    import("../establishment/EstablishmentSection").then((module) => module.EstablishmentSection),
  ),
} satisfies Record<string, LazyComponent>;
