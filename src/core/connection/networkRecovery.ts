import { replayAdminMutations } from "@/core/adminQueue/adminReplay";
import { reportError } from "@/core/errors/reportError";
import { runsSessionTasks } from "@/core/lib/windowRole";
import { askServer, ConnectionStore } from "./connectionStore";
import { goOnWithWorks, lookForOpenWork, setWatched } from "./openWork";

const RECOVERY_POLL_ONLINE_MS = 30_000;
const RECOVERY_POLL_OFFLINE_MS = 5000;

const LOOK_MS = 10_000;

/** All that waits for the server goes on. */
export async function goOnWithAll(): Promise<void> {
  await Promise.allSettled([ConnectionStore.getState().processOfflineQueue(), replayAdminMutations(), goOnWithWorks()]);
}

/** Looks for open work for as long as a session lasts. Gives back how to stop. */
export function watchOpenWork(): () => void {
  setWatched(true);
  const timer = setInterval(() => lookForOpenWork(ConnectionStore.getState().isServerReachable), LOOK_MS);

  return () => {
    setWatched(false);
    clearInterval(timer);
  };
}

type Reason = "mount" | "poll-online" | "poll-offline" | "network" | "window-focus" | "visibility-visible";

/** Watches the server for as long as a session lasts, more often while it is away. Gives back how to stop. */
export function startNetworkRecovery(): () => void {
  let isStopped = false;
  let isChecking = false;
  let timer: ReturnType<typeof setInterval> | undefined;
  const isReachable = () => ConnectionStore.getState().isServerReachable;

  const check = async (reason: Reason) => {
    if (isStopped || isChecking || !runsSessionTasks()) return;

    isChecking = true;
    const wasReachable = isReachable();

    try {
      // One that was away and is back has set everything going already.
      if ((await askServer()) && wasReachable && reason !== "poll-online" && !isStopped) await goOnWithAll();
    } catch (error) {
      if (!isStopped && reason !== "poll-online") reportError(`useNetworkRecovery:${reason}`, error);
    } finally {
      isChecking = false;
    }
  };

  const poll = () => {
    clearInterval(timer);
    timer = setInterval(
      () => void check(isReachable() ? "poll-online" : "poll-offline"),
      isReachable() ? RECOVERY_POLL_ONLINE_MS : RECOVERY_POLL_OFFLINE_MS,
    );
  };

  const checkNow = (reason: Reason) => {
    void check(reason);
    poll();
  };

  // The device only says that its network has changed: the server may stand beside it, or on it, and needs none.
  const onNetwork = () => checkNow("network");
  const onFocus = () => checkNow("window-focus");
  const onVisibility = () => globalThis.document.visibilityState === "visible" && checkNow("visibility-visible");
  globalThis.addEventListener("online", onNetwork);
  globalThis.addEventListener("offline", onNetwork);
  globalThis.addEventListener("focus", onFocus);
  globalThis.document.addEventListener("visibilitychange", onVisibility);
  const unsubscribe = ConnectionStore.subscribe((state, previous) => {
    if (state.isServerReachable !== previous.isServerReachable) poll();
    if (state.retryTick !== previous.retryTick && runsSessionTasks()) void goOnWithAll();
  });

  const stopLooking = watchOpenWork();
  checkNow("mount");

  return () => {
    isStopped = true;
    stopLooking();
    unsubscribe();
    clearInterval(timer);
    globalThis.removeEventListener("online", onNetwork);
    globalThis.removeEventListener("offline", onNetwork);
    globalThis.removeEventListener("focus", onFocus);
    globalThis.document.removeEventListener("visibilitychange", onVisibility);
  };
}
