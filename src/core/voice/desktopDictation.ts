/*
 * Records the microphone in the page and hands the finished recording to the desktop shell, which
 * answers with a transcript. Control passes from `start` to `record`, on stopping to
 * `sendRecording`, and from there to the listener on the shell. `onListening` stays true until the
 * transcript or an error arrives, so it covers the transcription as well as the recording.
 */
import { reportError } from "@/core/errors/reportError";
import { getDesktopShell } from "@/core/platform/desktopShell";
import type { Dictation, DictationEvents } from "./dictation";

const START_FAILED = "useVoiceInput:desktopStart";
const TRANSCRIPTION_FAILED = "useVoiceInput:desktop";

const release = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop());

/** The page records the microphone, and the shell turns the recording into text. */
export function createDesktopDictation({ onListening, onText }: DictationEvents): Dictation {
  let recorder: MediaRecorder | undefined;
  let removeListener: (() => void) | undefined;
  // Bridges the wait for the microphone and the shell, while `recorder` is not yet set: a second
  // start would open another stream.
  let isStarting = false;
  let isDisposed = false;

  const listenToShell = () => {
    // A listener left from the last dictation would deliver the same transcript twice.
    removeListener?.();
    removeListener = getDesktopShell()?.voice?.onTranscript(({ text, error }) => {
      if (text) onText(text);
      if (error) reportError(TRANSCRIPTION_FAILED, new Error(error));
      onListening(false);
    });
  };

  const sendRecording = async (recording: Blob, stream: MediaStream) => {
    const voice = getDesktopShell()?.voice;

    try {
      // The shell gets the bytes as a plain array of numbers.
      if (recording.size > 0) await voice?.sendChunk(Array.from(new Uint8Array(await recording.arrayBuffer())));
      // Without sound there is nothing to transcribe, and no report would ever end the dictation.
      else onListening(false);
    } catch (error) {
      reportError(TRANSCRIPTION_FAILED, error);
      onListening(false);
    } finally {
      // The microphone is let go whether or not sending worked, and the shell is told to stop
      // after the recording was handed over.
      release(stream);
      await voice?.stop().catch((error: unknown) => reportError(TRANSCRIPTION_FAILED, error));
    }
  };

  const record = (stream: MediaStream) => {
    const pieces: Blob[] = [];
    const next = new MediaRecorder(stream);
    // Started without an interval, the recorder delivers its data when it stops, before `onstop`
    // runs.
    next.ondataavailable = ({ data }) => void pieces.push(data);

    next.onstop = () => {
      // Cleared before sending, so a new recording may start while this one is being transcribed.
      recorder = undefined;
      void sendRecording(new Blob(pieces), stream);
    };

    next.start();
    recorder = next;
  };

  const start = async () => {
    const voice = getDesktopShell()?.voice;
    if (!voice || recorder || isStarting) return;

    isStarting = true;
    isDisposed = false;
    let stream: MediaStream | undefined;

    try {
      stream = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1, sampleRate: 16_000 } });
      await voice.start();

      // `dispose` may come during either wait above, when there is no recorder yet for it to stop.
      // The stream and the shell are closed here instead.
      if (isDisposed) {
        release(stream);
        await voice.stop();
        return;
      }

      // Listens before recording begins, so that no transcript can come too early.
      listenToShell();
      record(stream);
      onListening(true);
    } catch (error) {
      // The stream exists if the failure came after the microphone was granted; it would otherwise
      // stay on.
      if (stream) release(stream);
      reportError(START_FAILED, error instanceof Error ? error : new Error(String(error)));
      onListening(false);
    } finally {
      isStarting = false;
    }
  };

  return {
    start,
    stop: async () => recorder?.stop(),
    dispose: () => {
      isDisposed = true;
      removeListener?.();
      removeListener = undefined;
      if (recorder) release(recorder.stream);
      // Calling `stop` on an inactive recorder would throw.
      if (recorder?.state === "recording") recorder.stop();
    },
  };
}
