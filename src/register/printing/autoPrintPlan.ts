import { round2 } from "@/core/lib/money";
import type { PaymentDetails, PaymentLine } from "@/core/payments/paymentDetails";
import { clampCopies, type KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";

export type PrintAction = "client-detailed" | "client-simplified" | "kitchen";
/** The prints of one sale, each at most once. */
export type AutoPrintPlan = readonly PrintAction[];

type Route = Pick<KitchenPrinterRoute, "enabled" | "printerPath" | "copies">;

export interface AutoPrintSettings {
  autoPrintMode: string | null | undefined;
  autoPrintKitchen: boolean;
  printerCaisse: string | null | undefined;
  printerKitchen: string | null | undefined;
  kitchenPrinterRoutes: readonly Route[];
}

export const clampRouteCopies = clampCopies;

const activeRoutes = (routes: readonly Route[]) =>
  routes.filter((route) => route.enabled !== false && route.printerPath);

const expectedReceipts = (mode: AutoPrintSettings["autoPrintMode"]) => ({
  detailed: mode === "detailed" || mode === "both",
  simplified: mode === "simplified" || mode === "both",
});

const hasKitchenOutput = ({
  autoPrintKitchen,
  printerKitchen,
  kitchenPrinterRoutes,
}: Omit<AutoPrintSettings, "autoPrintMode" | "printerCaisse">): boolean =>
  autoPrintKitchen && (Boolean(printerKitchen) || activeRoutes(kitchenPrinterRoutes).length > 0);

export function buildAutoPrintPlan({
  shouldAutoPrint,
  ...settings
}: Omit<AutoPrintSettings, "printerCaisse"> & { shouldAutoPrint: boolean }): AutoPrintPlan {
  if (!shouldAutoPrint) return [];
  const { detailed, simplified } = expectedReceipts(settings.autoPrintMode);

  return [
    ...(detailed ? (["client-detailed"] as const) : []),
    ...(simplified ? (["client-simplified"] as const) : []),
    ...(hasKitchenOutput(settings) ? (["kitchen"] as const) : []),
  ];
}

/** What the settings allow one sale to print, for whoever looks into a ticket that came out twice or not at all. */
export function autoPrintConfigDiagnostic(settings: AutoPrintSettings) {
  const { detailed, simplified } = expectedReceipts(settings.autoPrintMode);
  const clientReceiptCount = Number(detailed) + Number(simplified);
  const isKitchenOn = settings.autoPrintKitchen;
  const hasFallback = Boolean(settings.printerKitchen);
  const routes = activeRoutes(settings.kitchenPrinterRoutes);
  const copies = routes.map((route) => clampRouteCopies(route.copies));
  const totalCopies = copies.reduce((sum, count) => sum + count, 0);
  const kitchenOutputConfigured = hasKitchenOutput(settings);
  const canCombine = isKitchenOn && hasFallback && routes.length > 0;
  const kitchenTickets = isKitchenOn ? totalCopies + Number(hasFallback) : 0;
  const reasons = {
    "client-mode-both": clientReceiptCount === 2,
    "client-and-kitchen": clientReceiptCount > 0 && kitchenOutputConfigured,
    "multiple-kitchen-routes": routes.length > 1,
    "kitchen-route-copies": copies.some((count) => count > 1),
    "kitchen-fallback-with-routes": canCombine,
  };

  return {
    detailedReceiptExpected: detailed,
    simplifiedReceiptExpected: simplified,
    clientReceiptCount,
    clientPrinterConfigured: Boolean(settings.printerCaisse),
    kitchenAutoPrintEnabled: isKitchenOn,
    kitchenFallbackConfigured: hasFallback,
    activeKitchenRoutesWithPrinterCount: routes.length,
    totalActiveKitchenRouteCopies: totalCopies,
    kitchenOutputConfigured,
    kitchenFallbackCanCombineWithRoutes: canCombine,
    possibleKitchenTicketsFromSettings: kitchenTickets,
    possibleTotalTicketsFromSettings: clientReceiptCount + kitchenTickets,
    hasPotentialMultipleTickets: clientReceiptCount + kitchenTickets > 1,
    possibleMultiTicketReasons: Object.entries(reasons).flatMap(([reason, holds]) => (holds ? [reason] : [])),
  };
}

export type AutoPrintConfigDiagnostic = ReturnType<typeof autoPrintConfigDiagnostic>;

function legsOf(method: string, details: PaymentDetails | null | undefined): readonly PaymentLine[] {
  if (details?.payments?.length) return details.payments;
  if (method !== "MIXED" || !details) return [];

  return [
    { method: "MEAL_VOUCHER", amount: details.voucherAmount ?? 0 },
    { method: "CASH", amount: details.cashAmount ?? 0 },
    { method: details.complementMethod === "CASH" ? "CASH" : "CARD", amount: details.cardAmount ?? 0 },
  ];
}

/** The legs that a receipt lists. */
export function paymentLinesFromDetails(method: string, details?: PaymentDetails | null): PaymentLine[] {
  return legsOf(method, details)
    .filter(({ amount }) => amount > 0)
    .map((leg) => ({ method: leg.method, amount: round2(leg.amount) }));
}
