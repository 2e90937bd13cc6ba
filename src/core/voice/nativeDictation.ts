import { reportError } from "@/core/errors/reportError";
import { requestNativeSpeechPermission, startNativeSpeech, stopNativeSpeech } from "@/core/platform/nativeSpeech";
import type { Dictation, DictationEvents } from "./dictation";

/** A pause this long ends a phrase. */
const PHRASE_PAUSE_MS = 900;

/**
 * The recognizer repeats the phrase as it understands more of it ("un", "un café", "un café noir"). Only what it
 * has settled on reaches the screen, once: a search would flicker and a message would stutter otherwise.
 */
export function createNativeDictation({ onListening, onText }: DictationEvents): Dictation {
  let heard = "";
  let delivered = "";
  let pause: ReturnType<typeof setTimeout> | undefined;
  let isDisposed = false;

  const deliver = () => {
    clearTimeout(pause);
    const piece = (heard.startsWith(delivered) ? heard.slice(delivered.length) : heard).trim();
    delivered = heard;
    if (piece !== "") onText(piece);
  };

  const hear = (text: string) => {
    heard = text;
    clearTimeout(pause);
    pause = setTimeout(deliver, PHRASE_PAUSE_MS);
  };

  return {
    start: async () => {
      isDisposed = false;

      if (!(await requestNativeSpeechPermission())) {
        reportError("useVoiceInput:native", new Error("permission refusee"));
        return;
      }

      // The screen went away while the person was asked.
      if (isDisposed) return;

      heard = "";
      delivered = "";
      onListening(true);
      await startNativeSpeech(hear);
    },
    stop: async () => {
      await stopNativeSpeech();
      deliver();
      onListening(false);
    },
    dispose: () => {
      isDisposed = true;
      clearTimeout(pause);
      void stopNativeSpeech();
    },
  };
}
