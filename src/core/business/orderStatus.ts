import { tr } from "@/i18n";
import { businessStore } from "./businessStore";

export type OrderStatus = "PENDING" | "AWAITING_PAYMENT" | "PAID" | "PREPARING" | "READY" | "COMPLETED" | "CANCELLED";

/**
 * How the order screens show a status. Texts follow the language and the kitchen-display feature when they are read.
 */
export interface OrderStatusMeta {
  readonly label: string;
  readonly longLabel: string;
  /** The kitchen still has to see this order. */
  readonly kitchen: boolean;
  readonly closed: boolean;
  /** The badge. */
  readonly className: string;
  readonly textClassName: string;
  readonly accentClassName: string;
  readonly markerClassName: string;
  readonly surfaceClassName: string;
  readonly borderClassName: string;
}

type Tone = "success" | "warning" | "info" | "error";

// Written out in full: the style sheet is built from the class names found in the source.
const BADGES: Readonly<Record<Tone, string>> = {
  success: "border border-success/20 bg-success/10 text-success",
  warning: "border border-warning/20 bg-warning/10 text-warning",
  info: "border border-info/20 bg-info/10 text-info",
  error: "border border-error/20 bg-error/10 text-error",
};
const TEXTS: Readonly<Record<Tone, string>> = {
  success: "text-success",
  warning: "text-warning",
  info: "text-info",
  error: "text-error",
};
const MARKERS: Readonly<Record<Tone, string>> = {
  success: "bg-success",
  warning: "bg-warning",
  info: "bg-info",
  error: "bg-error",
};
const SURFACES: Readonly<Record<Tone, string>> = {
  success: "bg-success/10 border-success/30",
  warning: "bg-warning/10 border-warning/30",
  info: "bg-info/10 border-info/30",
  error: "bg-error/10 border-error/30",
};
const BORDERS: Readonly<Record<Tone, string>> = {
  success: "border-success/30",
  warning: "border-warning/30",
  info: "border-info/30",
  error: "border-error/30",
};

const toned = (tone: Tone) => ({
  className: BADGES[tone],
  textClassName: TEXTS[tone],
  accentClassName: TEXTS[tone],
  markerClassName: MARKERS[tone],
  surfaceClassName: SURFACES[tone],
  borderClassName: BORDERS[tone],
});

const hasKitchenDisplay = () => businessStore.getState().features.kds;

/** With a kitchen display a paid order still waits to be prepared; without one there is nothing left to follow. */
const toPrepare = (longLabel: string): OrderStatusMeta => ({
  ...toned("warning"),
  kitchen: true,
  closed: false,
  get label() {
    return hasKitchenDisplay() ? tr("À préparer") : tr("Encaissé");
  },
  get longLabel() {
    return hasKitchenDisplay() ? tr(longLabel) : tr("Encaissé");
  },
  get className() {
    return BADGES[hasKitchenDisplay() ? "warning" : "success"];
  },
  get textClassName() {
    return TEXTS[hasKitchenDisplay() ? "warning" : "success"];
  },
});

const fixed = (
  label: string,
  longLabel: string,
  kitchen: boolean,
  closed: boolean,
  looks: Omit<OrderStatusMeta, "label" | "longLabel" | "kitchen" | "closed">,
): OrderStatusMeta => ({
  ...looks,
  kitchen,
  closed,
  get label() {
    return tr(label);
  },
  get longLabel() {
    return tr(longLabel);
  },
});

export const ORDER_STATUS_META: Readonly<Record<OrderStatus, OrderStatusMeta>> = {
  PENDING: toPrepare("À préparer"),
  AWAITING_PAYMENT: fixed("À encaisser", "En attente de paiement", false, false, {
    ...toned("warning"),
    className: "border border-warning/25 bg-varno-amber-500 text-varno-green-900",
    accentClassName: "text-varno-amber-500",
    markerClassName: "bg-varno-amber-500",
  }),
  PAID: toPrepare("Payée - À préparer"),
  PREPARING: fixed("En préparation", "En préparation", true, false, toned("info")),
  READY: fixed("Prêt", "Prêt à servir", true, false, toned("success")),
  COMPLETED: fixed("Encaissé", "Encaissé / Terminé", false, true, {
    ...toned("success"),
    surfaceClassName: "bg-success/5 border-success/20",
    borderClassName: "border-success/20",
  }),
  CANCELLED: fixed("Annulé", "Annulé", false, true, toned("error")),
};

export const getOrderStatusMeta = (status: string | null | undefined): OrderStatusMeta | null =>
  typeof status === "string" && Object.hasOwn(ORDER_STATUS_META, status)
    ? ORDER_STATUS_META[status as OrderStatus]
    : null;

export const orderStatusTextClass = (status: string | null | undefined): string =>
  getOrderStatusMeta(status)?.textClassName ?? "text-muted";

export const orderStatusSurfaceClass = (status: string | null | undefined): string =>
  getOrderStatusMeta(status)?.surfaceClassName ?? "bg-surface-2 border-border";

export const orderStatusBorderClass = (status: string | null | undefined): string =>
  getOrderStatusMeta(status)?.borderClassName ?? "border-border";
