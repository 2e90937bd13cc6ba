import { storage } from "@/core/lib/storage";
import { windowRole } from "@/core/lib/windowRole";

// The screen is asked for before this page's other code runs: it is then there when that has run, which takes a slow
// machine a quarter of a second. A failure is met by the start of the screen, which asks again.
if (windowRole === "display") import("@/displays/customer/CustomerDisplayPage").catch(() => undefined);
else if (storage.get("caisse_token")) import("../routes/till").catch(() => undefined);
