import { build } from "../setup.mjs";

/** Once before all journeys: they see the till as it is now. */
export const setup = build;
