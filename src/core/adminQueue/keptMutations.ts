import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { signedInRestaurant } from "@/core/session/authStore";
import { isSameRestaurant } from "@/core/session/restaurantSession";
import { type AdminMutation, deleteAdminMutation, hasAdminOfflineDb, listAdminMutations } from "./adminOfflineDb";

export type KeptMutation = AdminMutation & { refusal: NonNullable<AdminMutation["refusal"]> };

interface KeptMutationsState {
  /** The signed-in restaurant's back-office edits that the server refused, oldest first. */
  kept: KeptMutation[];
  reload: () => Promise<void>;
  /** Gives an edit up, because somebody decided so. */
  discard: (id: number) => Promise<void>;
}

const isKept = (mutation: AdminMutation): mutation is KeptMutation => mutation.refusal !== undefined;

export const keptMutationsStore = createStore<KeptMutationsState>()((set, get) => ({
  kept: [],
  reload: async () => {
    if (!hasAdminOfflineDb()) return;

    try {
      const restaurantId = signedInRestaurant() ?? null;
      const kept = (await listAdminMutations())
        .filter(isKept)
        .filter(
          (mutation) => mutation.restaurantId === undefined || isSameRestaurant(mutation.restaurantId, restaurantId),
        );

      if (kept.length > 0 || get().kept.length > 0) set({ kept });
    } catch (error) {
      reportError("OfflineAdminSync:keptList", error);
    }
  },
  discard: async (id) => {
    await deleteAdminMutation(id);
    await get().reload();
  },
}));
