import type { ReactNode } from "react";

export interface CartItemCardProps {
  name: string;
  image?: string | null;
  isCombo?: boolean;
  /** A free item typed at the till. */
  isCustom?: boolean;
  addedByCustomer?: boolean;
  /** The letter in place of a missing picture. */
  fallbackInitial: string;
  optionsLabel?: string | null;
  onShowInfo?: () => void;
  /** Takes the place of the options line. */
  editBadge?: ReactNode;
  lineTotal: number;
  quantityControls?: ReactNode;
  extraActions?: ReactNode;
  className?: string;
  /** Makes the whole card a button. */
  onClick?: () => void;
}

export function CartItemCard({ name }: CartItemCardProps) {
  return <div>{name}</div>;
}
