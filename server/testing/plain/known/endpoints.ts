import type { Known } from "./known";
import { MENU_AND_STOCK } from "./menu";
import { MONEY } from "./money";
import { ORDERS } from "./orders";
import { PEOPLE } from "./people";
import { SETTINGS } from "./settings";
import { TABLES } from "./tables";

/**
 * What a restaurant's server knows of a call, in its query or its body. Where it takes what comes, it has no line
 * here.
 */
export const KNOWN: Known = { ...ORDERS, ...MONEY, ...TABLES, ...MENU_AND_STOCK, ...PEOPLE, ...SETTINGS };
