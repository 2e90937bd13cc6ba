import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { BrowserContext } from "playwright-core";
import { formatLocalDate, instantOf, shiftDateKey, timeToMinutes } from "@/core/time/businessDay";

/**
 * When each day begins: at noon, in the evening, and shortly before midnight, so that its guests pay in two calendar
 * days.
 */
const OPENINGS = ["11:58", "18:30", "23:59"];
export const TIME_ZONE = "Europe/Paris";

const fileIn = (dataDir: string): string => join(dataDir, "clock");

/** The clock on the wall of a back end, which the week sets forward. */
export function wallClock(dataDir: string): () => Date {
  return () => {
    let ahead = 0;

    try {
      ahead = Number(readFileSync(fileIn(dataDir), "utf8"));
    } catch {
      // Nobody has set it.
    }

    return new Date(Date.now() + ahead);
  };
}

/** Runs in the page: everything there asks this clock. */
function setForward(first: number): void {
  const RealDate = Date;
  const key = "evening-clock";
  const page = globalThis as unknown as { setClock: (ahead: number) => void };
  let ahead = first;

  try {
    ahead = Number(localStorage.getItem(key) ?? first);
  } catch {
    // An empty page has no storage.
  }

  page.setClock = (next) => {
    ahead = next;
    localStorage.setItem(key, String(next));
  };

  const now = (): number => RealDate.now() + ahead;
  globalThis.Date = new Proxy(RealDate, {
    construct: (target, args: [], self) =>
      Reflect.construct(target, args.length === 0 ? [now()] : args, self === globalThis.Date ? target : self) as Date,
    apply: () => new RealDate(now()).toString(),
    get: (target, name) => (name === "now" ? now : Reflect.get(target, name)),
  });
}

/** The calendar of a week, the same for the back end and for every device. */
export class Calendar {
  private readonly devices: BrowserContext[] = [];
  /** The week may be played around midnight. */
  private readonly today = formatLocalDate(new Date());
  private ahead = 0;

  constructor(private readonly dataDir: string) {}

  /** To be called before the device opens its pages, and after `giveHands`, which prepares them. */
  async keep(device: BrowserContext): Promise<void> {
    this.devices.push(device);
    await device.addInitScript(setForward, this.ahead);
  }

  /** When the restaurant opens on a day of the week. */
  openingOf(day: number): Date {
    return instantOf(this.dateOf(day), timeToMinutes(OPENINGS[day % OPENINGS.length] ?? ""), TIME_ZONE);
  }

  private dateOf(day: number): string {
    return shiftDateKey(this.today, -1 - day);
  }

  /** The business day that begins now. */
  async begin(day: number): Promise<string> {
    const date = this.dateOf(day);
    this.ahead = this.openingOf(day).getTime() - Date.now();
    writeFileSync(fileIn(this.dataDir), String(this.ahead));
    for (const page of this.devices.flatMap((device) => device.pages()))
      await page.evaluate(
        (ahead) => (globalThis as unknown as { setClock?: (ahead: number) => void }).setClock?.(ahead),
        this.ahead,
      );
    return date;
  }

  now(): Date {
    return new Date(Date.now() + this.ahead);
  }
}
