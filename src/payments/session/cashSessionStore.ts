import { createStore } from "zustand/vanilla";
import {
  type ClosedElsewhere,
  closeCashSession,
  fetchCurrentCashSession,
  openCashSession,
} from "@/core/cash/cashService";
import { CASH_SESSION_KEY, SOLD_UNOPENED_KEY } from "@/core/cash/openedAt";
import type { ZReport } from "@/core/cash/reports";
import { sendDeviceHeartbeat } from "@/core/device/heartbeat";
import { failedAnswer } from "@/core/http/failures";
import { isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { authStore, hasSession, signedInRestaurant } from "@/core/session/authStore";
import { onLogout } from "@/core/session/restaurantSession";
import { currentTime } from "@/core/time/clock";
import { tr } from "@/i18n";

/** The open cash session of this device. */
export interface CashSession {
  isOpen: boolean;
  openingFloat: number;
  openedAt: string;
  serverSessionId?: string;
}

interface CashSessionState {
  session: CashSession | null;
  /** Why there is none, when somebody closed the last one from another till. */
  closedElsewhere?: ClosedElsewhere | undefined;
  isOpening: boolean;
  isClosing: boolean;
  /** The closing dialog is on screen: its report must not give way to the question for a new float. */
  zClosingShown: boolean;
  openSession: (openingFloat: number) => Promise<void>;
  closeSession: (closingFloat: number) => Promise<ZReport>;
  /** Takes over what the server knows of this device's session. */
  syncCurrentSession: () => Promise<CashSession | null>;
  /** Open for more than a day. */
  isOverdue: () => boolean;
  clearSession: () => void;
  hydrateFromStorage: () => void;
  setZClosingShown: (shown: boolean) => void;
}

const ONE_DAY_MS = 86_400_000;
const LOG = "[CashSessionStore]";

function load(): CashSession | null {
  const text = storage.get(CASH_SESSION_KEY);
  if (text === null) return null;

  try {
    const value = JSON.parse(text) as unknown;
    return isRecord(value) ? (value as unknown as CashSession) : null;
  } catch (error) {
    console.error(`${LOG} The session could not be loaded`, error);
    return null;
  }
}

function save(session: CashSession | null): void {
  if (session === null) storage.remove(CASH_SESSION_KEY);
  else if (!storage.set(CASH_SESSION_KEY, JSON.stringify(session)))
    console.error(`${LOG} The session could not be saved`);
}

export const cashSessionStore = createStore<CashSessionState>()((set, get) => {
  const keep = (session: CashSession | null): CashSession | null => {
    save(session);
    if (session) storage.remove(SOLD_UNOPENED_KEY);
    set({ session, closedElsewhere: undefined });
    return session;
  };

  onLogout(() => keep(null));

  return {
    session: load(),
    isOpening: false,
    isClosing: false,
    zClosingShown: false,

    openSession: async (openingFloat) => {
      if (get().session?.isOpen || get().isOpening) return;
      set({ isOpening: true });
      const restaurant = signedInRestaurant();

      try {
        // The server must know the device before a session is tied to it.
        await sendDeviceHeartbeat();
        const { sessionId, openedAt } = await openCashSession(openingFloat);
        if (restaurant === signedInRestaurant())
          keep({ isOpen: true, openingFloat, openedAt, serverSessionId: sessionId });
      } catch (error) {
        // This device has a session already, opened before its storage was emptied: that one goes on.
        const isOpenOnServer = failedAnswer(error).status === 409 && (await get().syncCurrentSession())?.isOpen;
        if (!isOpenOnServer) throw error;
      } finally {
        set({ isOpening: false });
      }
    },

    closeSession: async (closingFloat) => {
      const { session } = get();
      if (!session) throw new Error(tr("Aucune session ouverte"));
      set({ isClosing: true });

      try {
        const { openingFloat, openedAt, serverSessionId } = session;
        const { zReport } = await closeCashSession({
          closingFloat,
          openingFloat,
          openedAt,
          sessionId: serverSessionId,
        });

        keep(null);
        return zReport;
      } finally {
        set({ isClosing: false });
      }
    },

    syncCurrentSession: async () => {
      const restaurant = signedInRestaurant();
      const known = get().session;
      const { session, closedElsewhere } = await fetchCurrentCashSession();
      // A restaurant was left, or a session opened or closed, while the answer was on its way: it tells how things were
      // before.
      if (restaurant !== signedInRestaurant() || known !== get().session) return get().session;

      if (!session) {
        keep(null);
        set({ closedElsewhere });
        return null;
      }

      const { openingFloat, openedAt, sessionId } = session;
      return keep({ isOpen: true, openingFloat, openedAt, serverSessionId: sessionId });
    },

    isOverdue: () => {
      const { session } = get();

      return (
        Boolean(session?.isOpen && session.openedAt) &&
        currentTime().getTime() - Date.parse(session?.openedAt ?? "") > ONE_DAY_MS
      );
    },

    clearSession: () => void keep(null),
    hydrateFromStorage: () => set({ session: load() }),
    setZClosingShown: (zClosingShown) => set({ zClosingShown }),
  };
});

// Another window of this till has opened or closed the session: taking money here would be for a drawer that is
// counted.
globalThis.addEventListener?.("storage", ({ key }) => {
  if (key !== CASH_SESSION_KEY) return;
  const { session, hydrateFromStorage } = cashSessionStore.getState();
  const isSignedOutThere = storage.get(CASH_SESSION_KEY) === null && storage.get("caisse_user") === null;
  // That closes no drawer: whoever is still here goes on with it.
  if (isSignedOutThere && hasSession(authStore.getState())) save(session);
  else hydrateFromStorage();
});
