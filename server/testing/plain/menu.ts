import type { Differences } from "./difference";

export const MENU: Differences = [];
