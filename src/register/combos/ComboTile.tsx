import type { Combo } from "@/core/menu/menu";

export interface ComboTileProps {
  combo: Combo;
  onSelect: (combo: Combo) => void;
}

export function ComboTile({ combo }: ComboTileProps) {
  return <div>{combo.name}</div>;
}
