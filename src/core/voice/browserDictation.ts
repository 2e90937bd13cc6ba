/*
 * Dictates through the speech recognizer that some browsers offer. A start creates a fresh
 * recognizer, whose events drive the callbacks: `onListening` follows its start and end, `onText`
 * gets the recognized text. `running` holds the current recognizer and is cleared when it ends,
 * which makes room for the next start.
 */
import { reportError } from "@/core/errors/reportError";
import type { Dictation, DictationEvents } from "./dictation";

/** The part of the browsers' speech recognizer that is used here; not every browser has one. */
interface Recognizer {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  maxAlternatives: number;
  onstart: (() => void) | null;
  onresult:
    | ((event: {
        results: ArrayLike<ArrayLike<{ transcript: string }> & { isFinal: boolean }>;
        resultIndex: number;
      }) => void)
    | null;
  onerror: ((event: { error: string }) => void) | null;
  onend: (() => void) | null;
  start: () => void;
  stop: () => void;
}

type RecognizerFacility = new () => Recognizer;

function findFacility(): RecognizerFacility | undefined {
  const page = globalThis as { SpeechRecognition?: RecognizerFacility; webkitSpeechRecognition?: RecognizerFacility };
  return page.SpeechRecognition ?? page.webkitSpeechRecognition;
}

export const canDictateInBrowser = (): boolean => findFacility() !== undefined;

export function createBrowserDictation(language: string, { onListening, onText }: DictationEvents): Dictation {
  let running: Recognizer | undefined;

  const end = () => {
    running = undefined;
    onListening(false);
  };

  const start = async () => {
    const Facility = findFacility();
    if (!Facility || running) return;

    const recognizer = new Facility();
    // Set before the recognizer has started, so that a second call in the meantime does not create
    // another one.
    running = recognizer;
    recognizer.lang = language;
    recognizer.continuous = false;
    recognizer.interimResults = false;
    recognizer.maxAlternatives = 1;
    recognizer.onstart = () => onListening(true);

    recognizer.onresult = ({ results }) => {
      // Final pieces are trimmed and joined: " two coffees" and an empty one give "two coffees".
      // Silence calls nobody.
      const text = Array.from(results)
        .filter((result) => result.isFinal)
        .map((result) => result[0]?.transcript.trim() ?? "")
        .filter((piece) => piece !== "")
        .join(" ");

      if (text !== "") onText(text);
    };

    recognizer.onerror = ({ error }) => {
      // Saying nothing is not worth a report. The state is not reset here, since the recognizer's
      // end event follows an error.
      if (error !== "no-speech") reportError("useVoiceInput:web", new Error(error));
    };

    recognizer.onend = end;

    try {
      recognizer.start();
    } catch (error) {
      reportError("useVoiceInput:web", error);
      // A start that throws brings no end event. Without this call `running` would stay set and
      // block later starts.
      end();
    }
  };

  return {
    start,
    stop: async () => running?.stop(),
    dispose: () => running?.stop(),
  };
}
