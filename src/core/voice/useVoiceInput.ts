import { useCallback, useEffect, useMemo, useState } from "react";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { isNativeSpeechAvailable } from "@/core/platform/nativeSpeech";
import { getPlatform } from "@/core/platform/platform";
import { createBrowserDictation } from "./browserDictation";
import { createDesktopDictation } from "./desktopDictation";
import type { DictationEvents } from "./dictation";
import { createNativeDictation } from "./nativeDictation";

const appended = (transcript: string, piece: string) => (transcript === "" ? piece : `${transcript} ${piece}`);

function createDictation(language: string, events: DictationEvents) {
  const platform = getPlatform();
  if (platform === "desktop") return createDesktopDictation(events);
  return platform === "native" ? createNativeDictation(events) : createBrowserDictation(language, events);
}

async function checkSupport(): Promise<boolean> {
  const platform = getPlatform();
  if (platform === "native") return isNativeSpeechAvailable();
  return platform !== "desktop" || getDesktopShell()?.voice !== undefined;
}

/** Dictation for a screen, through whichever speech service the device has. */
export function useVoiceInput(language = "fr-FR") {
  const [isListening, setListening] = useState(false);
  const [isSupported, setSupported] = useState(() => ["web", "pwa"].includes(getPlatform()));
  const [transcript, setTranscript] = useState("");

  const dictation = useMemo(
    () => createDictation(language, { onListening: setListening, onText: (piece) => setTranscript((current) => appended(current, piece)) }),
    [language],
  );

  useEffect(() => () => dictation.dispose(), [dictation]);

  useEffect(() => {
    let isMounted = true;
    void checkSupport().then((answer) => isMounted && setSupported(answer));
    return () => {
      isMounted = false;
    };
  }, []);

  const resetTranscript = useCallback(() => setTranscript(""), []);
  return { isListening, isSupported, transcript, start: dictation.start, stop: dictation.stop, resetTranscript };
}
