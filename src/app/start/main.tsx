// Before all other imports: they use it.
import "./olderBrowsers";
// Then at once: it asks for the first screen while the rest is still being loaded.
import "./screenAhead";
import "@/ui/styles/theme.css";
import "../layout/bottomNav.css";
import { followSessionWithHeartbeat } from "@/core/device/heartbeat";
import { isStorageReadable } from "@/core/lib/storage";
import { windowRole } from "@/core/lib/windowRole";
import { startSpeakerByTouch } from "@/core/platform/speaker";
import { setCustomerCurrencyProvider, setCustomerTranslator } from "@/customers/i18n";
import { currencySymbol, tr } from "@/i18n";
import { countEachFinger, keepStrayPressesOut, scrollBesideThumb } from "@/ui/keyboard";
import { applyBrandTheme, brandThemeStore } from "@/ui/theme";
import { registerAssetCache } from "./assetCache";
import { bootstrap } from "./bootstrap";
import { initCrashReports } from "./crashReports";
import { startCustomerDisplay } from "./customerDisplay";
import { showOutdated } from "./outdated";

applyBrandTheme(brandThemeStore.getState().theme);
setCustomerTranslator(tr);
// Asked each time, so that a later change of currency reaches the packages.
setCustomerCurrencyProvider(() => currencySymbol());

// Before anybody else listens, and on the customer's screen too: a tip must not be chosen by the second tap on what was
// there before.
keepStrayPressesOut();
countEachFinger();
scrollBesideThumb();
initCrashReports().catch(() => undefined);

if (!isStorageReadable) void showOutdated();
else if (windowRole === "display") void startCustomerDisplay();
else {
  followSessionWithHeartbeat();
  startSpeakerByTouch();
  void bootstrap();
  registerAssetCache();
}
