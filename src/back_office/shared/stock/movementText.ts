import type { MovementType } from "@/core/menu/stockRules";
import { tr } from "@/i18n";

/** What a movement did to the count. */
export function formatMovementDelta(type: MovementType, quantity: number): string {
  if (type === "IN") return `+${quantity}`;
  if (type === "OUT") return `-${quantity}`;
  if (type === "WASTE") return `${tr("Casse")} -${quantity}`;
  return type === "ADJUSTMENT" ? `${tr("Inventaire")} → ${quantity}` : `${String(type)} -${quantity}`;
}

/** The same beside a badge that names its type. */
export function formatMovementQuantity(type: MovementType, quantity: number): string {
  if (type === "IN") return `+${quantity}`;
  return type === "ADJUSTMENT" ? `→ ${quantity}` : `-${quantity}`;
}
