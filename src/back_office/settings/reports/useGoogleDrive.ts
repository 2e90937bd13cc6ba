/*
 * Loads the state of the Google Drive connection and offers the actions on it. Each action goes
 * through run, which handles the busy flag and the errors; those that answer with a new status
 * pass it to take, which puts it in place of the loaded one. Connecting is different: it ends in
 * another window, so the hook asks the server again and again until the status is ready.
 */
import { useEffect, useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { useLoaded } from "@/ui/page/useLoaded";
import type { ReportFormat, ReportFrequency } from "./reportEmails";

export interface GoogleDriveStatus {
  /** The server has the service at all. */
  available: boolean;
  connected: boolean;
  needsReconnect: boolean;
  accountEmail?: string | null;
  folderUrl?: string | null;
  lastSentAt?: string | null;
  lastError?: string | null;
  frequencies: ReportFrequency[];
  formats: ReportFormat[];
}

const PATH = "/api/admin/integrations/google-drive";
const POLL_MS = 5000;

const fetchGoogleDriveStatus = async () => (await getClient().get<{ data: GoogleDriveStatus }>(PATH)).data.data;
const getGoogleDriveConnectUrl = async () =>
  (await getClient().get<{ data: { url: string } }>(`${PATH}/connect`)).data.data.url;
const saveGoogleDrivePreferences = async (preferences: Partial<Pick<GoogleDriveStatus, "frequencies" | "formats">>) =>
  (await getClient().put<{ data: GoogleDriveStatus }>(PATH, preferences)).data.data;
const disconnectGoogleDrive = async () =>
  (await getClient().post<{ data: GoogleDriveStatus }>(`${PATH}/disconnect`)).data.data;
const sendGoogleDriveReportNow = async () =>
  (await getClient().post<{ data: { status: GoogleDriveStatus } }>(`${PATH}/send-now`)).data.data;

/**
 * A connection that must be renewed does not count as ready, so waiting works for reconnecting as
 * it does for a first connection.
 */
const isReady = ({ connected, needsReconnect }: GoogleDriveStatus) => connected && !needsReconnect;

/** The restaurant's folder for reports, as the server says it stands. */
export function useGoogleDrive() {
  const {
    value: status,
    reload,
    change,
  } = useLoaded("google-drive", async () => {
    // Reports the error and throws it on, so that useLoaded still sees the load fail.
    try {
      return await fetchGoogleDriveStatus();
    } catch (error) {
      reportError("GoogleDrive:load", error);
      throw error;
    }
  });
  const [isBusy, setBusy] = useState(false);
  const [isWaitingForPage, setWaiting] = useState(false);
  // Derived from the status, so the waiting ends by itself as soon as a reload brings a ready
  // connection.
  const isWaiting = isWaitingForPage && status !== undefined && !isReady(status);

  // The connection ends in another window, which tells this one nothing.
  useEffect(() => {
    if (!isWaiting) return;

    // A hidden page asks nothing. Coming back to it triggers a look at once, without waiting for
    // the next 5 seconds to pass.
    const look = () => {
      if (document.visibilityState === "visible") reload();
    };

    const timer = setInterval(look, POLL_MS);
    window.addEventListener("focus", look);
    document.addEventListener("visibilitychange", look);

    return () => {
      clearInterval(timer);
      window.removeEventListener("focus", look);
      document.removeEventListener("visibilitychange", look);
    };
  }, [isWaiting, reload]);

  // Does not reject when the work fails: the error is reported and shown, and the caller gets
  // undefined. The busy flag is cleared on either outcome.
  const run = async <T>(work: () => Promise<T>, failed: string): Promise<T | undefined> => {
    setBusy(true);

    try {
      return await work();
    } catch (error) {
      reportError("GoogleDrive", error);
      toast(apiErrorMessage(error, failed), "error");
      return undefined;
    } finally {
      setBusy(false);
    }
  };

  // Undefined is a failed run whose error was already shown, so the old status stays and no
  // success message appears.
  const take = (next: GoogleDriveStatus | undefined, done?: string) => {
    if (!next) return;
    change(() => next);
    if (done) toast(done, "success");
  };

  return {
    status,
    isBusy,
    isWaiting,
    // With noopener the call returns no handle on the new window, so its closing cannot be
    // watched; setting the waiting flag starts the polling instead. A failed call or an address
    // without https opens nothing and waits for nothing.
    connect: async () => {
      const url = await run(getGoogleDriveConnectUrl, tr("Impossible d’ouvrir la connexion Google"));
      if (!url || !url.startsWith("https://")) return;
      window.open(url, "_blank", "noopener,noreferrer");
      setWaiting(true);
    },
    // Sends both lists, with the change laid over the current ones: with frequencies ["DAILY"], a
    // change to formats ["PDF"] sends both. It needs a loaded status for that, and is ignored
    // while another call runs.
    save: async (preferences: Partial<Pick<GoogleDriveStatus, "frequencies" | "formats">>) => {
      if (status && !isBusy)
        take(
          await run(
            () =>
              saveGoogleDrivePreferences({ frequencies: status.frequencies, formats: status.formats, ...preferences }),
            tr("Réglage non enregistré"),
          ),
        );
    },
    disconnect: async () =>
      take(await run(disconnectGoogleDrive, tr("Déconnexion impossible")), tr("Google Drive déconnecté")),
    // This answer wraps the status one level deeper than the others, so it is unwrapped before
    // take.
    sendNow: async () =>
      take(
        (await run(sendGoogleDriveReportNow, tr("Dépôt Google Drive échoué")))?.status,
        tr("Rapport d’hier déposé dans Google Drive"),
      ),
  };
}
