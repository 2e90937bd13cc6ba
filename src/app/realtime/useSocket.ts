import { useEffect } from "react";
import { useStore } from "zustand";
import { reportError } from "@/core/errors/reportError";
import { nextIdleMoment } from "@/core/lib/idle";
import { wait } from "@/core/lib/wait";
import { authStore } from "@/core/session/authStore";

type Channel = typeof import("./channel");

const FETCH_AGAIN_MS = 5000;

let loaded: Channel | undefined;

/** Its code comes after the first screen, which a slow tablet then shows sooner. */
async function fetchChannel(): Promise<Channel> {
  await nextIdleMoment();

  while (!loaded) {
    // Without the channel a till hears of no order from outside: whatever the network does, it is asked for until it is
    // there.
    loaded = await import("./channel").catch(() => undefined);
    if (!loaded) await wait(FETCH_AGAIN_MS);
  }

  return loaded;
}

/** Keeps the till up to date while somebody is signed in. The signed-in layout runs it once. */
export function useSocket(): void {
  const token = useStore(authStore, (state) => state.token);
  const apiUrl = useStore(authStore, (state) => state.apiUrl);
  useEffect(() => {
    if (!token) return;
    let close: (() => void) | undefined;
    let isOver = false;

    const open = ({ openRealtimeChannel }: Channel) => {
      if (!isOver) close = openRealtimeChannel(token, apiUrl).close;
    };

    if (loaded) open(loaded);
    else
      fetchChannel()
        .then(open)
        .catch((error: unknown) => reportError("useSocket:open", error));

    return () => {
      isOver = true;
      close?.();
    };
  }, [token, apiUrl]);
}
