import { Gift, Percent, Utensils } from "lucide-react";

export const KIND_ICONS = { FIXED_PRICE: Utensils, BUY_X_GET_Y: Gift, PERCENT: Percent };
