import type { RouteFamily } from "../kernel/api";
import { assistantRoutes } from "./assistant";
import { cashRoutes } from "./cash/cash";
import { fiscalRoutes } from "./cash/fiscal";
import { tpeRoutes } from "./cash/tpe";
import { clientErrorRoutes } from "./clientErrors";
import { campaignRoutes } from "./customers/campaigns";
import { customerRoutes } from "./customers/customers";
import { customerGroupRoutes } from "./customers/groups";
import { loyaltyRoutes } from "./customers/loyalty";
import { tableShareRoutes } from "./customers/tableShares";
import { deviceRoutes } from "./devices";
import { floorRoutes } from "./floor";
import { healthRoutes } from "./health";
import { kioskRoutes } from "./kiosks";
import { categoryRoutes } from "./menu/categories";
import { dailySpecialRoutes } from "./menu/dailySpecials";
import { formulaRoutes } from "./menu/formulas";
import { menuImportRoutes } from "./menu/import";
import { ingredientRoutes } from "./menu/ingredients";
import { menusRoutes } from "./menu/menus";
import { offerRoutes } from "./menu/offers";
import { optionGroupRoutes } from "./menu/optionGroups";
import { menuOverviewRoutes } from "./menu/overview";
import { productRoutes } from "./menu/products";
import { promoCodeRoutes } from "./menu/promoCodes";
import { menuRoutes } from "./menu/soldMenu";
import { stockRoutes } from "./menu/stock";
import { supplierRoutes } from "./menu/suppliers";
import { creditNoteRoutes } from "./orders/creditNotes";
import { deliveryRoutes } from "./orders/delivery";
import { depositRoutes } from "./orders/deposits";
import { openTableRoutes } from "./orders/openTables";
import { orderRoutes } from "./orders/orders";
import { outsideOrderRoutes } from "./orders/outsideOrders";
import { paymentRoutes } from "./orders/payments";
import { tableBillRoutes } from "./orders/tableBills";
import { waiterAppRoutes } from "./orders/waiterApp";
import { waiterTicketRoutes } from "./orders/waiterTickets";
import { registerRoutes } from "./register";
import { reservationRoutes } from "./reservations";
import { deliveryPlatformRoutes } from "./settings/deliveryPlatform";
import { establishmentRoutes } from "./settings/establishment";
import { liveTrackingRoutes } from "./settings/liveTracking";
import { reportSettingsRoutes } from "./settings/reports";
import { settingsRoutes } from "./settings/restaurant";
import { restaurantInfoRoutes } from "./settings/restaurantInfo";
import { statsRoutes } from "./stats";
import { accountRoutes } from "./team/account";
import { authRoutes } from "./team/auth";
import { staffRoutes } from "./team/staff";
import { teamRoutes } from "./team/team";
import { uploadRoutes } from "./uploads";

/** Every family of endpoints. A new one is a file in one of these rooms, and two lines here. */
export const ROUTES: readonly RouteFamily[] = [
  assistantRoutes,
  cashRoutes,
  fiscalRoutes,
  tpeRoutes,
  clientErrorRoutes,
  campaignRoutes,
  customerRoutes,
  customerGroupRoutes,
  loyaltyRoutes,
  tableShareRoutes,
  deviceRoutes,
  floorRoutes,
  healthRoutes,
  kioskRoutes,
  categoryRoutes,
  dailySpecialRoutes,
  formulaRoutes,
  menuImportRoutes,
  ingredientRoutes,
  menusRoutes,
  offerRoutes,
  optionGroupRoutes,
  menuOverviewRoutes,
  productRoutes,
  promoCodeRoutes,
  menuRoutes,
  stockRoutes,
  supplierRoutes,
  creditNoteRoutes,
  deliveryRoutes,
  depositRoutes,
  orderRoutes,
  outsideOrderRoutes,
  paymentRoutes,
  tableBillRoutes,
  openTableRoutes,
  waiterAppRoutes,
  waiterTicketRoutes,
  registerRoutes,
  reservationRoutes,
  deliveryPlatformRoutes,
  establishmentRoutes,
  liveTrackingRoutes,
  reportSettingsRoutes,
  restaurantInfoRoutes,
  settingsRoutes,
  statsRoutes,
  accountRoutes,
  authRoutes,
  staffRoutes,
  teamRoutes,
  uploadRoutes,
];
