import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { fetchCurrentUser } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { createQuestions } from "@/core/session/questions";
import { onLogout } from "@/core/session/restaurantSession";
import type { PermissionKey } from "./catalogue";
import { fetchTeamPermissions } from "./rolePermissions";

interface PermissionsState {
  /** What the signed-in member may do. `null`: not known yet, the role's defaults apply. Empty: nothing at all. */
  mine: PermissionKey[] | null;
  setMine: (mine: PermissionKey[] | null) => void;
  load: () => Promise<void>;
}

const ask = createQuestions();

export const permissionsStore = createStore<PermissionsState>()((set) => ({
  mine: null,
  setMine: (mine) => set({ mine }),
  load: async () => {
    const userId = authStore.getState().user?.id;
    const isNews = ask();

    try {
      const { mine } = await fetchTeamPermissions();
      // A manager's list that arrives after the cashier signed in must not become the cashier's.
      if (isNews() && authStore.getState().user?.id === userId) set({ mine });
    } catch (error) {
      reportError("permissions:load", error);
    }
  },
}));

/** Somebody changed what people may do, this one's role maybe. */
export async function refreshRights(): Promise<void> {
  try {
    authStore.getState().refreshUser(await fetchCurrentUser());
  } catch (error) {
    reportError("permissions:user", error);
  }

  await permissionsStore.getState().load();
}

onLogout(() => permissionsStore.setState({ mine: null }));
