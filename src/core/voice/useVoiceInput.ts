import { useCallback, useEffect, useMemo, useState } from "react";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { isNativeSpeechAvailable } from "@/core/platform/nativeSpeech";
import { getPlatform } from "@/core/platform/platform";
import { canDictateInBrowser, createBrowserDictation } from "./browserDictation";
import { createDesktopDictation } from "./desktopDictation";
import type { DictationEvents } from "./dictation";
import { createNativeDictation } from "./nativeDictation";

const appended = (transcript: string, piece: string) => (transcript === "" ? piece : `${transcript} ${piece}`);

function createDictation(language: string, events: DictationEvents) {
  const platform = getPlatform();
  if (platform === "desktop") return createDesktopDictation(events);
  return platform === "native" ? createNativeDictation(events) : createBrowserDictation(language, events);
}

/** Known at once everywhere but in the native app: a microphone button that does nothing is never offered. */
function isSupportedHere(): boolean {
  const platform = getPlatform();
  if (platform === "desktop") return getDesktopShell()?.voice !== undefined;
  return platform !== "native" && canDictateInBrowser();
}

/** Dictation for a screen, through whichever speech service the device has. */
export function useVoiceInput(language = "fr-FR") {
  const [isListening, setListening] = useState(false);
  const [isSupported, setSupported] = useState(isSupportedHere);
  const [transcript, setTranscript] = useState("");

  const dictation = useMemo(
    () =>
      createDictation(language, {
        onListening: setListening,
        onText: (piece) => setTranscript((current) => appended(current, piece)),
      }),
    [language],
  );

  useEffect(() => () => dictation.dispose(), [dictation]);

  useEffect(() => {
    if (getPlatform() !== "native") return;
    let isMounted = true;
    void isNativeSpeechAvailable().then((answer) => isMounted && setSupported(answer));

    return () => {
      isMounted = false;
    };
  }, []);

  const resetTranscript = useCallback(() => setTranscript(""), []);
  return { isListening, isSupported, transcript, start: dictation.start, stop: dictation.stop, resetTranscript };
}
