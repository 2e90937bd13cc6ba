import { ignoringFailures } from "./nativeCall";
import { nativePlugin } from "./nativePlugins";

const impact = (strength: "light" | "medium") => ignoringFailures(() => nativePlugin("haptics")?.impact(strength));
const notify = (pattern: "success" | "error") => ignoringFailures(() => nativePlugin("haptics")?.notify(pattern));

/** Felt under the finger on phones and tablets; nothing anywhere else. */
export const hapticLight = (): Promise<void> => impact("light");
export const hapticMedium = (): Promise<void> => impact("medium");
export const hapticSuccess = (): Promise<void> => notify("success");
export const hapticError = (): Promise<void> => notify("error");
