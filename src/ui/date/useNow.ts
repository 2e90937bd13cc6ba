import { useEffect, useState } from "react";
import { currentTime } from "@/core/time/clock";

const CLOCKS = { server: currentTime, device: () => new Date() };

/**
 * The time, brought up to date at this interval while it is wanted. Whose time is the question of who has dated what it
 * is compared with: the server and `currentTime`, or this device's `Date.now()`, which may be hours off.
 */
export function useNow(clock: keyof typeof CLOCKS, intervalMs: number, isWanted = true): Date {
  const [now, setNow] = useState(CLOCKS[clock]);
  useEffect(() => {
    if (!isWanted) return;
    const timer = setInterval(() => setNow(CLOCKS[clock]()), intervalMs);
    return () => clearInterval(timer);
  }, [clock, intervalMs, isWanted]);
  return now;
}
