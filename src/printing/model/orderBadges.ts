import { tr } from "@/i18n";

/** Names where an order comes from, or how it is served: on kitchen tickets and order screens. */
export interface OrderBadge {
  label: string;
  shortLabel: string;
  className: string;
}

const NEUTRAL = "bg-surface-2 text-muted";
const GREEN = "bg-success/10 text-success";
const AMBER = "bg-warning/10 text-warning";
const BLUE = "bg-info/10 text-info";

const badge = (label: string, shortLabel: string, className: string): OrderBadge => ({ label, shortLabel, className });

const code = (value: string | null | undefined) => value?.trim().toUpperCase() ?? "";

/** The delivery platforms that have a name of their own on tickets. */
const MARKETPLACE_BADGES: Readonly<Record<string, () => OrderBadge>> = {
  UBER_EATS: () => badge(tr("Uber Eats"), "Uber Eats", GREEN),
  DELIVEROO: () => badge(tr("Deliveroo"), "Deliveroo", BLUE),
  JUST_EAT: () => badge(tr("Just Eat"), "Just Eat", AMBER),
  DELIVERECT: () => badge(tr("Livraison (Deliverect)"), "Deliverect", BLUE),
  OTTER: () => badge(tr("Livraison (Otter)"), "Otter", BLUE),
};

export function orderSourceBadge(
  source?: string | null,
  kioskName?: string | null,
  platform?: string | null,
): OrderBadge {
  const from = code(source);
  if (from.includes("KIOSK")) return badge(kioskName?.trim() || "Borne", "Borne", BLUE);
  if (from.includes("TABLE")) return badge(tr("QR table"), "QR", AMBER);
  if (from.includes("CLICK") || from.includes("COLLECT")) return badge(tr("Click & Collect"), "C&C", GREEN);

  if (from.includes("DELIVERY")) {
    const name = code(platform);

    return Object.hasOwn(MARKETPLACE_BADGES, name)
      ? (MARKETPLACE_BADGES[name] as () => OrderBadge)()
      : badge(tr("Livraison externe"), "Liv.", BLUE);
  }

  return badge(tr("Caisse"), tr("Caisse"), NEUTRAL);
}

export function serviceModeBadge(serviceMode?: string | null, paymentMethod?: string | null): OrderBadge {
  const modes = [code(serviceMode), code(paymentMethod)];
  if (modes.includes("DELIVERY")) return badge(tr("Livraison"), "Livraison", BLUE);
  if (modes.includes("TAKEAWAY")) return badge(tr("A emporter"), tr("Emporter"), AMBER);
  return badge(tr("Sur place"), tr("Sur place"), GREEN);
}
