import { useEffect } from "react";
import { useStore } from "zustand";
import { businessStore } from "@/core/business/businessStore";
import { ConnectionStore } from "@/core/connection/connectionStore";
import { useNetworkRecovery } from "@/core/connection/useNetworkRecovery";
import { reportError } from "@/core/errors/reportError";
import { failedAnswer } from "@/core/http/failures";
import { runsSessionTasks } from "@/core/lib/windowRole";
import { notifStore } from "@/core/notify/notifStore";
import { fetchCurrentUser } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { startFormulasPolling } from "@/pricing/formulasStore";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { hasOpenPapers } from "@/printing/service/openPapers";
import { startInBackground } from "../realtime/startInBackground";

async function bringOutPapers(): Promise<void> {
  try {
    if (runsSessionTasks()) await (await import("@/printing/service/resumePapers")).resumePapers();
  } catch (error) {
    reportError("useSessionTasks:papers", error);
  }
}

/** Brings the signed-in account up to date. Whatever the server says, the till stays signed in. */
async function checkCurrentUser(isCurrent: () => boolean) {
  try {
    const user = await fetchCurrentUser();
    if (isCurrent()) authStore.getState().refreshUser(user);
  } catch (error) {
    if (!isCurrent()) return;
    const { status } = failedAnswer(error);
    if (status === 401 || status === 403)
      notifStore.getState().addNotif(tr("Session serveur a verifier, mode hors ligne conserve"), "info");
  }
}

/** A till with a known configuration waits for its server; one without has nothing to lose by asking. */
function useBusinessConfig(token: string | null) {
  const isFresh = useStore(businessStore, (state) => state.isFresh);
  const isLoaded = useStore(businessStore, (state) => state.isLoaded);
  const isServerReachable = useStore(ConnectionStore, (state) => state.isServerReachable);
  const retryTick = useStore(ConnectionStore, (state) => state.retryTick);
  useEffect(() => {
    if (!token || isFresh) return;
    if (!isLoaded || isServerReachable) void businessStore.getState().loadConfig();
  }, [token, isFresh, isLoaded, isServerReachable, retryTick]);
}

/**
 * The work of a signed-in till, whoever is at it. Customers' screens do none of it, even in a window that has a
 * session. The account is checked at a start with a session, not right after a sign-in.
 */
export function useSessionTasks(checksUser: boolean): void {
  const token = useStore(authStore, (state) => state.token);
  useNetworkRecovery();
  useBusinessConfig(token);
  useEffect(() => {
    if (token) void salesRulesStore.getState().load();
  }, [token]);
  // The start may have brought sales back into the device's storage.
  useEffect(() => ConnectionStore.getState().reloadPersistedQueues(), []);
  useEffect(() => startInBackground(({ startTellingOfTables }) => startTellingOfTables()), []);
  useEffect(() => startFormulasPolling(), []);
  // A customer waits for what was being printed, whoever signs in next.
  useEffect(() => void (token && hasOpenPapers() && bringOutPapers()), [token]);
  useEffect(() => {
    if (!checksUser) return;
    let isCurrent = true;
    void checkCurrentUser(() => isCurrent);

    return () => {
      isCurrent = false;
    };
  }, [checksUser]);
}
