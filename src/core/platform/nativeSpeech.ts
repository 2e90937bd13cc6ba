import { askDevice, ignoringFailures } from "./nativeCall";
import { nativePlugin } from "./nativePlugins";

export const isNativeSpeechAvailable = (): Promise<boolean> =>
  askDevice(() => nativePlugin("speech")?.isAvailable(), false);

export const requestNativeSpeechPermission = (): Promise<boolean> =>
  askDevice(() => nativePlugin("speech")?.askPermission(), false);

/** Gives the best match of each partial result, as the recognizer refines it. */
export const startNativeSpeech = (onMatch: (text: string) => void): Promise<void> =>
  ignoringFailures(async () => {
    const speech = nativePlugin("speech");
    if (!speech) return;

    await speech.removeListeners();
    await speech.onPartialResults(([best]) => {
      if (best !== undefined) onMatch(best);
    });
    await speech.start({ language: "fr-FR", partialResults: true, popup: false });
  });

export async function stopNativeSpeech(): Promise<void> {
  await ignoringFailures(() => nativePlugin("speech")?.stop());
  await ignoringFailures(() => nativePlugin("speech")?.removeListeners());
}
