import { CakeSlice, CookingPot, type LucideIcon, Martini, Salad } from "lucide-react";

const ICONS: readonly LucideIcon[] = [CookingPot, Martini, CakeSlice, Salad];

export const ZONE_ICONS = (position: number): LucideIcon => ICONS[position % ICONS.length] ?? CookingPot;
