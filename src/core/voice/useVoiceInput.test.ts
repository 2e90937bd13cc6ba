import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { setCrashCapture } from "@/core/errors/reportError";
import type { VoiceReport } from "@/core/platform/desktopShell";
import { useVoiceInput } from "./useVoiceInput";

const reported: Array<[string, string]> = [];
beforeEach(() => {
  reported.length = 0;
  setCrashCapture((error, context) => void reported.push([context, (error as Error).message]));
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  globalThis.varnoNative = undefined;
  globalThis.varnoShell = undefined;
});

it("dictates with the browser's recognizer, one at a time", async () => {
  const made: Recognizer[] = [];
  class Recognizer {
    onstart = () => {};
    onresult = (_event: unknown) => {};
    onerror = (_event: { error: string }) => {};
    onend = () => {};
    constructor() {
      made.push(this);
    }
    start = () => this.onstart();
    stop = () => this.onend();
  }
  vi.stubGlobal("webkitSpeechRecognition", Recognizer);
  const { result } = renderHook(() => useVoiceInput());
  await act(() => result.current.start());
  await act(() => result.current.start());
  expect([made.length, result.current.isListening]).toEqual([1, true]);
  const final = (transcript: string) => Object.assign([{ transcript }], { isFinal: true });
  act(() => made[0]?.onresult({ results: [final("deux cafés"), final("un thé")] }));
  act(() => made[0]?.onresult({ results: [final("merci")] }));
  expect(result.current.transcript).toBe("deux cafés un thé merci");
  act(() => {
    made[0]?.onerror({ error: "no-speech" });
    made[0]?.onerror({ error: "network" });
    made[0]?.onend();
  });
  expect(result.current.isListening).toBe(false);
  expect(reported).toEqual([["useVoiceInput:web", "network"]]);
  act(() => result.current.resetTranscript());
  expect(result.current.transcript).toBe("");
});

it("lets the desktop shell transcribe, and frees the microphone", async () => {
  const track = { stop: vi.fn() };
  vi.stubGlobal(
    "navigator",
    Object.assign(Object.create(navigator), {
      mediaDevices: { getUserMedia: async () => ({ getTracks: () => [track] }) },
    }),
  );
  class Recorder {
    state = "inactive";
    ondataavailable = (_event: { data: Blob }) => {};
    onstop = () => {};
    constructor(readonly stream: unknown) {}
    start() {
      this.state = "recording";
    }
    stop() {
      this.state = "inactive";
      this.ondataavailable({ data: new Blob([new Uint8Array([1, 255])]) });
      this.onstop();
    }
  }
  vi.stubGlobal("MediaRecorder", Recorder);
  const listeners = new Set<(report: VoiceReport) => void>();
  const sendChunk = vi.fn(async () => listeners.forEach((listener) => listener({ text: "une table" })));
  const voice = {
    start: async () => {},
    stop: async () => {},
    sendChunk,
    onTranscript: (listener: (report: VoiceReport) => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };

  globalThis.varnoShell = { voice };
  const { result, unmount } = renderHook(() => useVoiceInput());

  for (let time = 0; time < 2; time += 1) {
    await act(() => result.current.start());
    expect(result.current.isListening).toBe(true);
    await act(() => result.current.stop());
    await vi.waitFor(() => expect(result.current.isListening).toBe(false));
  }

  expect(result.current.transcript).toBe("une table une table");
  expect(sendChunk).toHaveBeenCalledWith([1, 255]);
  await act(() => result.current.start());
  track.stop.mockClear();
  unmount();
  expect(track.stop).toHaveBeenCalled();
  expect(listeners.size).toBe(0);
});

it("takes each phrase of a phone's growing guesses once", async () => {
  let hear = (_matches: string[]) => {};
  let isAllowed = false;
  globalThis.varnoNative = {
    isNative: () => true,
    getPlatform: () => "ios",
    plugins: {
      speech: {
        isAvailable: async () => true,
        askPermission: async () => isAllowed,
        onPartialResults: async (listener) => void (hear = listener),
        removeListeners: async () => {},
        start: async () => {},
        stop: async () => {},
      },
    },
  };
  const { result } = renderHook(() => useVoiceInput());
  await act(async () => {});
  expect(result.current.isSupported).toBe(true);
  await act(() => result.current.start());
  expect(result.current.isListening).toBe(false);
  expect(reported).toEqual([["useVoiceInput:native", "permission refusee"]]);
  isAllowed = true;
  vi.useFakeTimers();
  await act(() => result.current.start());
  act(() => {
    hear(["un"]);
    hear(["un café"]);
    hear([]);
    vi.advanceTimersByTime(2000);
  });
  expect(result.current.transcript).toBe("un café");
  act(() => hear(["un café noir"]));
  await act(() => result.current.stop());
  expect(result.current.transcript).toBe("un café noir");
  expect(result.current.isListening).toBe(false);
});
