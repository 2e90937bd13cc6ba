import { useEffect, useState } from "react";

/** The value before the last change, for as long as it takes to leave the screen. */
export function useLeaving<T>(current: T, leavesInMs: number): T | undefined {
  const [seen, setSeen] = useState<{ current: T; leaving?: T }>({ current });
  if (seen.current !== current) setSeen({ current, leaving: seen.current });
  const { leaving } = seen;
  useEffect(() => {
    if (leaving === undefined) return undefined;
    const gone = setTimeout(() => setSeen((latest) => ({ current: latest.current })), leavesInMs);
    return () => clearTimeout(gone);
  }, [leaving, leavesInMs]);
  return leaving;
}
