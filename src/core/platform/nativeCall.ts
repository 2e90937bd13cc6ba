import { isNativePlatform } from "./platform";

/** Asks the device something; off the native app, or when the device refuses, the answer is the fallback. */
export async function askDevice<T>(question: () => Promise<T> | undefined, fallback: T): Promise<T> {
  if (!isNativePlatform()) return fallback;

  try {
    return (await question()) ?? fallback;
  } catch {
    return fallback;
  }
}

/** For comforts whose absence changes nothing: a vibration, a notification, a locked orientation. */
export async function ignoringFailures(action: () => Promise<void> | undefined): Promise<void> {
  await askDevice(action, undefined);
}
