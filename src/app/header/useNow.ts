import { useEffect, useState } from "react";

/** The time, read again every second while somebody shows it. */
export function useNow(isShown = true): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isShown) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [isShown]);
  return now;
}
