import { useEffect, useState } from "react";

/** Most files are there by then, and a control that flashes up would only be hit by mistake. */
const LONG_MS = 1000;

export interface RunningDownload {
  isRunning: boolean;
  /** It takes a while: whoever waits sees that, and may call it off. */
  isLong: boolean;
  stop: () => void;
  /** One file at a time. False when it was called off; a failure reaches the caller. */
  run: (download: (signal: AbortSignal) => Promise<void>) => Promise<boolean>;
}

/**
 * A file that the back end writes while it is fetched: that of years takes a moment. Shown through `<DownloadStatus>`.
 */
export function useDownload(): RunningDownload {
  const [running, setRunning] = useState<AbortController>();
  const [isLong, setLong] = useState(false);
  useEffect(() => {
    if (!running) return undefined;
    const timer = setTimeout(() => setLong(true), LONG_MS);
    return () => clearTimeout(timer);
  }, [running]);

  return {
    isRunning: running !== undefined,
    isLong: running !== undefined && isLong,
    stop: () => running?.abort(),
    run: async (download) => {
      const controller = new AbortController();
      setLong(false);
      setRunning(controller);

      try {
        await download(controller.signal);
        return true;
      } catch (error) {
        if (controller.signal.aborted) return false;
        throw error;
      } finally {
        setRunning(undefined);
      }
    },
  };
}
