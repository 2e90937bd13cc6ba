import { matchPath } from "react-router";
import type { BusinessFeatures } from "@/core/business/features";
import { nextIdleMoment } from "@/core/lib/idle";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { getPermissions, type Permissions } from "@/core/permissions/usePermissions";
import { i18n, tr } from "@/i18n";
import { type LazyComponent, lazyComponent } from "@/ui/page/lazyComponent";
import type { OwnerCodeDialogProps } from "../access/OwnerCodeDialog";

export interface PageRoute {
  path: string;
  /** What the browser's tab calls it. */
  name: () => string;
  page: LazyComponent;
  /** The route exists only while the restaurant has this feature. */
  feature?: "tables" | "reservations";
  /** One of these rights opens the page; without any named, everybody's. The server checks for itself. */
  rights?: readonly PermissionKey[];
  /** Asks for the owner's code first, where there is one. */
  isGuarded?: boolean;
}

/** Every screen of the signed-in till, fetched on first use, in the order in which they are fetched ahead of need. */
export const PAGES: readonly PageRoute[] = [
  {
    path: "/manual",
    name: () => tr("Caisse"),
    page: lazyComponent(() => import("../routes/till").then((module) => module.ManualOrderPage)),
  },
  {
    path: "/tables",
    name: () => tr("Tables"),
    page: lazyComponent(() => import("@/dining/plan/TablePlanPage").then((module) => module.TablePlanPage)),
    feature: "tables",
  },
  {
    path: "/tables/bills",
    name: () => tr("Tables à encaisser"),
    page: lazyComponent(() => import("@/dining/bills/TableBillsPage").then((module) => module.TableBillsPage)),
    feature: "tables",
  },
  {
    path: "/tables/:tableId",
    name: () => tr("Tables"),
    page: lazyComponent(() => import("@/dining/table/TableSessionPage").then((module) => module.TableSessionPage)),
    feature: "tables",
  },
  {
    path: "/history",
    name: () => tr("Historique"),
    page: lazyComponent(() => import("@/orders/history/HistoryPage").then((module) => module.HistoryPage)),
    rights: ["view_history"],
  },
  {
    path: "/more",
    name: () => tr("Plus"),
    page: lazyComponent(() => import("../info/MorePage").then((module) => module.MorePage)),
  },
  {
    path: "/customers",
    name: () => tr("Clients"),
    page: lazyComponent(() => import("@/back_office/customers/ClientsHubPage").then((module) => module.ClientsHubPage)),
    rights: ["view_customers"],
  },
  {
    path: "/customers/:id",
    name: () => tr("Clients"),
    page: lazyComponent(() =>
      import("@/back_office/customers/record/CustomerDetailPage").then((module) => module.CustomerDetailPage),
    ),
    rights: ["view_customers"],
  },
  {
    path: "/reservations",
    name: () => tr("Reservations"),
    page: lazyComponent(() =>
      import("@/dining/reservations/ReservationsPage").then((module) => module.ReservationsPage),
    ),
    feature: "reservations",
  },
  {
    path: "/sales",
    name: () => tr("Ventes"),
    page: lazyComponent(() => import("@/orders/sales/SalesPage").then((module) => module.SalesPage)),
    isGuarded: true,
  },
  {
    path: "/cash-reports",
    name: () => tr("Rapports Z officiels"),
    page: lazyComponent(() => import("@/payments/reports/CashReportsPage").then((module) => module.CashReportsPage)),
    rights: ["view_reports"],
    isGuarded: true,
  },
  {
    path: "/menu",
    name: () => tr("Menu"),
    page: lazyComponent(() => import("@/back_office/menu/MenuPage").then((module) => module.MenuPage)),
    rights: ["manage_menu", "manage_offers"],
    isGuarded: true,
  },
  {
    path: "/stock",
    name: () => tr("Stock"),
    page: lazyComponent(() => import("@/back_office/stock/StockPage").then((module) => module.StockPage)),
    rights: ["manage_stock"],
    isGuarded: true,
  },
  {
    path: "/stats",
    name: () => tr("Statistiques"),
    page: lazyComponent(() => import("@/back_office/stats/StatsPage").then((module) => module.StatsPage)),
    rights: ["access_stats"],
    isGuarded: true,
  },
  // Each section of the settings has a right of its own.
  {
    path: "/settings",
    name: () => tr("Réglages"),
    page: lazyComponent(() =>
      import("@/back_office/settings/screen/SettingsPage").then((module) => module.SettingsPage),
    ),
    isGuarded: true,
  },
  {
    path: "/team",
    name: () => tr("Équipes"),
    page: lazyComponent(() => import("@/back_office/team/TeamPage").then((module) => module.TeamPage)),
    rights: ["manage_employees", "manage_roles"],
    isGuarded: true,
  },
  {
    path: "/team/members/:memberId",
    name: () => tr("Équipes"),
    page: lazyComponent(() => import("@/back_office/team/member/EmployeePage").then((module) => module.EmployeePage)),
    rights: ["manage_employees", "manage_roles"],
    isGuarded: true,
  },
  {
    path: "/kiosks",
    name: () => tr("Borne"),
    page: lazyComponent(() => import("@/back_office/kiosks/KiosksPage").then((module) => module.KiosksPage)),
    rights: ["manage_kiosk", "manage_devices"],
    isGuarded: true,
  },
  {
    path: "/help",
    name: () => tr("Aide"),
    page: lazyComponent(() => import("../info/HelpPage").then((module) => module.HelpPage)),
  },
  {
    path: "/about",
    name: () => tr("A propos"),
    page: lazyComponent(() => import("../info/AboutPage").then((module) => module.AboutPage)),
  },
];

/** What other parts of the till put into the frame. */
interface FrameParts {
  /** Asks who is there, before anything else is shown. */
  staffLock: LazyComponent;
  /** The order tracking board with its header, the home screen of a till that shows it. */
  orderBoard: LazyComponent;
  /** Asks for the owner's code. */
  ownerCode: LazyComponent<OwnerCodeDialogProps>;
  /** For whoever follows a link to a page that their rights do not open. */
  forbidden: LazyComponent;
  /** The dialog that closes the cash session. */
  cashClosing: LazyComponent<{ onClose: () => void }>;
  /** Cash in and out of the drawer. */
  cashMovement: LazyComponent<{ onClose: () => void }>;
  /** Asks about a card that may have been charged. */
  unknownCharge: LazyComponent<{ onClose: () => void }>;
  customerDisplay: LazyComponent;
  queueDisplay: LazyComponent;
  /** What floats over every screen of a signed-in till. */
  printerReminder: LazyComponent;
  assistantLauncher: LazyComponent;
  /** What the header shows only while somebody has to see to it. */
  toSeeTo: LazyComponent;
  /** How many orders stand where. All that is done with orders comes with it. */
  trackingMarks: LazyComponent;
}

export const FRAME_PARTS: FrameParts = {
  staffLock: lazyComponent(() => import("../staff/StaffLockScreen").then((module) => module.StaffLockScreen)),
  orderBoard: lazyComponent(() => import("@/orders/board/OrderBoardPage").then((module) => module.OrderBoardPage)),
  ownerCode: lazyComponent(() => import("../access/OwnerCodeDialog").then((module) => module.OwnerCodeDialog)),
  forbidden: lazyComponent(() => import("./ForbiddenPage").then((module) => module.ForbiddenPage)),
  cashClosing: lazyComponent(() => import("@/payments/closing/ZReportModal").then((module) => module.ZReportModal)),
  cashMovement: lazyComponent(() => import("../cash/CashMovementDialog").then((module) => module.CashMovementDialog)),
  unknownCharge: lazyComponent(() =>
    import("@/payments/collect/card/UnknownChargeDialog").then((module) => module.UnknownChargeDialog),
  ),
  customerDisplay: lazyComponent(() =>
    import("@/displays/customer/CustomerDisplayPage").then((module) => module.CustomerDisplayPage),
  ),
  queueDisplay: lazyComponent(() =>
    import("@/displays/queue/QueueDisplayPage").then((module) => module.QueueDisplayPage),
  ),
  printerReminder: lazyComponent(() =>
    import("@/printing/PrinterSetupReminder").then((module) => module.PrinterSetupReminder),
  ),
  assistantLauncher: lazyComponent(() =>
    import("@/back_office/assistant/AssistantLauncher").then((module) => module.AssistantLauncher),
  ),
  toSeeTo: lazyComponent(() => import("../header/toSeeTo/ToSeeTo").then((module) => module.ToSeeTo)),
  trackingMarks: lazyComponent(() => import("../header/TrackingMarks").then((module) => module.TrackingMarks)),
};

export const pageAt = (path: string): PageRoute | undefined =>
  PAGES.find((candidate) => matchPath(candidate.path, path));

export const mayOpen = ({ rights }: Pick<PageRoute, "rights">, can: Permissions["can"]): boolean =>
  !rights || rights.some(can);

/** Whether the address leads to a screen that the person may see, for whatever wants to offer it. */
export function canOpen(
  address: string,
  features: Pick<BusinessFeatures, "tables" | "reservations">,
  can: Permissions["can"] = getPermissions().can,
): boolean {
  const route = pageAt(address.split("?")[0] ?? "");
  if (!route || !mayOpen(route, can)) return false;
  return !route.feature || features[route.feature];
}

/** Fetches every page while nobody waits, one at a time, so that a till that loses its network still opens them all. */
export function prefetchPages(): () => void {
  let isStopped = false;

  const fetchAll = async () => {
    const parts: ReadonlyArray<Pick<LazyComponent, "load">> = [
      // Whoever hands the till over in an outage has to come back in.
      FRAME_PARTS.staffLock,
      FRAME_PARTS.unknownCharge,
      FRAME_PARTS.orderBoard,
      FRAME_PARTS.ownerCode,
      FRAME_PARTS.forbidden,
      FRAME_PARTS.cashClosing,
      FRAME_PARTS.cashMovement,
      ...PAGES.map(({ page }) => page),
    ];

    for (const part of parts) {
      await nextIdleMoment();
      if (isStopped) return;
      await part.load();
    }

    // The language can then be chosen without a network.
    await i18n.ready("en");
  };

  // What could not be fetched now is asked for again by whoever opens it.
  fetchAll().catch(() => undefined);

  return () => {
    isStopped = true;
  };
}
