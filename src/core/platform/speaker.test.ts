import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { wait } from "../lib/wait";

let isTouched: boolean;

/** Safari's: silent until it is started by a touch, and free from then on, until a call or a locked screen takes it. */
class Speaker {
  state = "suspended";
  isFree = false;
  rests = false;
  resume = async () => {
    this.rests = false;
    this.isFree ||= isTouched;
    if (!this.isFree) await new Promise(() => {});
    await wait(400);
    this.state = "running";
  };
  suspend = async () => {
    this.rests = true;
    await wait(50);
    if (this.rests) this.state = "suspended";
  };
}

let device: Speaker;
let wakeSpeaker: () => Promise<AudioContext | undefined>;

beforeEach(async () => {
  vi.useFakeTimers();
  device = new Speaker();
  vi.stubGlobal("AudioContext", function AudioContext() {
    return device;
  });
  vi.resetModules();
  isTouched = false;
  const speaker = await import("./speaker");
  ({ wakeSpeaker } = speaker);
  speaker.startSpeakerByTouch();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const touch = () => {
  isTouched = true;
  window.dispatchEvent(new Event("click"));
  isTouched = false;
};

/** Whether a sound of this moment is heard a second after it. */
async function isHeard(): Promise<boolean> {
  const woken = wakeSpeaker();
  await vi.advanceTimersByTimeAsync(3000);
  return (await woken) !== undefined && device.state === "running";
}

it("is heard long after the touch that has started it, and not before", async () => {
  expect(await isHeard()).toBe(false);
  touch();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(device.state).toBe("suspended");
  expect(await isHeard()).toBe(true);
});

it("is heard again after the first touch that follows a call", async () => {
  touch();
  await vi.advanceTimersByTimeAsync(60_000);
  device.isFree = false;
  expect(await isHeard()).toBe(false);
  touch();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await isHeard()).toBe(true);
});

it("does not go to rest under a sound that comes just then", async () => {
  touch();
  await vi.advanceTimersByTimeAsync(5010);
  expect(device).toMatchObject({ rests: true, state: "running" });
  expect(await isHeard()).toBe(true);
});
