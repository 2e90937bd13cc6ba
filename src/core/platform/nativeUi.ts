import { ignoringFailures } from "./nativeCall";
import { nativePlugin } from "./nativePlugins";

/** A till on a tablet lies on its side, under a dark status bar. */
export async function initNativeUi(): Promise<void> {
  await Promise.all([
    ignoringFailures(() => nativePlugin("screen")?.lockOrientation("landscape")),
    ignoringFailures(() => nativePlugin("screen")?.setStatusBarStyle("dark")),
  ]);
}
