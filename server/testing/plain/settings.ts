import type { Differences } from "./difference";

export const SETTINGS: Differences = [];
