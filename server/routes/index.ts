import type { RouteFamily } from "../kernel/api";
import { adminMenuRoutes } from "./adminMenu";
import { adminOptionRoutes } from "./adminOptions";
import { authRoutes } from "./auth";
import { cashRoutes } from "./cash";
import { clientErrorRoutes } from "./clientErrors";
import { creditNoteRoutes } from "./creditNotes";
import { dailySpecialRoutes } from "./dailySpecials";
import { deviceRoutes } from "./devices";
import { fiscalRoutes } from "./fiscal";
import { formulaRoutes } from "./formulas";
import { healthRoutes } from "./health";
import { menuRoutes } from "./menu";
import { menusRoutes } from "./menus";
import { offerRoutes } from "./offers";
import { orderRoutes } from "./orders";
import { paymentRoutes } from "./payments";
import { registerRoutes } from "./register";
import { restaurantInfoRoutes } from "./restaurantInfo";
import { settingsRoutes } from "./settings";
import { staffRoutes } from "./staff";
import { teamRoutes } from "./team";
import { uploadRoutes } from "./uploads";
import { waiterTicketRoutes } from "./waiterTickets";

/** Every family of endpoints. A new one is a file beside this one and a line here. */
export const ROUTES: readonly RouteFamily[] = [healthRoutes, authRoutes, restaurantInfoRoutes, clientErrorRoutes, settingsRoutes, staffRoutes, teamRoutes, deviceRoutes, waiterTicketRoutes, orderRoutes, paymentRoutes, creditNoteRoutes, menuRoutes, adminMenuRoutes, adminOptionRoutes, dailySpecialRoutes, cashRoutes, fiscalRoutes, uploadRoutes, formulaRoutes, offerRoutes, menusRoutes, registerRoutes];
