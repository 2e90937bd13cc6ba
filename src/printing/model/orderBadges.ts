/**
 * Names where an order comes from, or how it is served, in French: screens translate it, and papers are in the language
 * of their readers.
 */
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
const MARKETPLACE_BADGES: Readonly<Record<string, OrderBadge>> = {
  UBER_EATS: badge("Uber Eats", "Uber Eats", GREEN),
  DELIVEROO: badge("Deliveroo", "Deliveroo", BLUE),
  JUST_EAT: badge("Just Eat", "Just Eat", AMBER),
  DELIVERECT: badge("Livraison (Deliverect)", "Deliverect", BLUE),
  OTTER: badge("Livraison (Otter)", "Otter", BLUE),
};

export function orderSourceBadge(
  source?: string | null,
  kioskName?: string | null,
  platform?: string | null,
): OrderBadge {
  const from = code(source);
  if (from.includes("KIOSK")) return badge(kioskName?.trim() || "Borne", "Borne", BLUE);
  if (from.includes("TABLE")) return badge("QR table", "QR", AMBER);
  if (from.includes("CLICK") || from.includes("COLLECT")) return badge("Click & Collect", "C&C", GREEN);

  if (from.includes("DELIVERY")) {
    const name = code(platform);

    return Object.hasOwn(MARKETPLACE_BADGES, name)
      ? (MARKETPLACE_BADGES[name] as OrderBadge)
      : badge("Livraison externe", "Liv.", BLUE);
  }

  return badge("Caisse", "Caisse", NEUTRAL);
}

export function serviceModeBadge(serviceMode?: string | null, paymentMethod?: string | null): OrderBadge {
  const modes = [code(serviceMode), code(paymentMethod)];
  if (modes.includes("DELIVERY")) return badge("Livraison", "Livraison", BLUE);
  if (modes.includes("TAKEAWAY")) return badge("A emporter", "Emporter", AMBER);
  return badge("Sur place", "Sur place", GREEN);
}
