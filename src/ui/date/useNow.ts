import { useEffect, useState } from "react";
import { currentTime } from "@/core/time/clock";

/** The time, brought up to date at this interval while it is wanted. */
export function useNow(intervalMs: number, isWanted = true): Date {
  const [now, setNow] = useState(() => currentTime());
  useEffect(() => {
    if (!isWanted) return;
    const timer = setInterval(() => setNow(currentTime()), intervalMs);
    return () => clearInterval(timer);
  }, [intervalMs, isWanted]);
  return now;
}
