/*
 * Picks a zone's icon by its position, starting over after the last icon.
 */
import { ChefHat, ConciergeBell, CookingPot, type LucideIcon, Utensils } from "lucide-react";

const ICONS: readonly LucideIcon[] = [ChefHat, CookingPot, ConciergeBell, Utensils];

/**
 * Position 5 gives 5 % 4 = 1, the CookingPot.
 */
export const zoneIcon = (position: number): LucideIcon => ICONS[position % ICONS.length] ?? ChefHat;
