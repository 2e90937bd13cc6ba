import { afterEach, expect, it, vi } from "vitest";
import { startSpeakerByTouch, wakeSpeaker } from "./speaker";

let isTouched = false;

/** Safari's: silent until it is started by a touch, and free from then on. */
class Speaker {
  state = "suspended";
  isFree = false;
  resume = async () => {
    this.isFree ||= isTouched;
    if (!this.isFree) await new Promise(() => {});
    this.state = "running";
  };
  suspend = async () => {
    this.state = "suspended";
  };
}

afterEach(() => vi.unstubAllGlobals());

it("is heard long after the touch that has started it, and not before", async () => {
  vi.useFakeTimers();
  vi.stubGlobal("AudioContext", Speaker);
  startSpeakerByTouch();
  const early = wakeSpeaker();
  await vi.advanceTimersByTimeAsync(1000);
  expect(await early).toBeUndefined();

  isTouched = true;
  window.dispatchEvent(new Event("click"));
  isTouched = false;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await wakeSpeaker()).toMatchObject({ state: "running" });
  vi.useRealTimers();
});
