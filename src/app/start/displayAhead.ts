import { windowRole } from "@/core/lib/windowRole";

// The customer's screen is asked for before this page's other code runs: it is then there when that has run, which
// takes a slow machine a tenth of a second. A failure is met by the start of the screen, which asks again.
if (windowRole === "display") import("@/displays/customer/CustomerDisplayPage").catch(() => undefined);
