export interface LoyaltyPointsPickerProps {
  balance: number;
  usablePoints: number;
  eurosPer100: number;
  onUse: (points: number) => void;
  /** What the usable points are usable on. */
  scopeLabel?: string;
}

export function LoyaltyPointsPicker(_props: LoyaltyPointsPickerProps) {
  return null;
}
