import { createStore } from "zustand/vanilla";
import { getClient } from "@/core/http/client";
import { onLogout } from "@/core/session/restaurantSession";
import { sameRestaurant } from "@/core/session/sameRestaurant";

interface AssistantSwitch {
  isEnabled: boolean;
  load: () => Promise<void>;
  /** Somebody has switched it, here or at another till. */
  receive: (isEnabled: boolean) => void;
}

/** Whether the restaurant has its assistant switched on; a server that does not say has it on. */
export const assistantSwitch = createStore<AssistantSwitch>()((set) => {
  let changes = 0;

  const receive = (isEnabled: boolean) => {
    changes += 1;
    set({ isEnabled });
  };

  return {
    isEnabled: true,
    receive,
    load: async () => {
      const isHere = sameRestaurant();
      const known = changes;

      try {
        const { data } = await getClient().get<{ aiAssistantEnabled?: boolean | null }>(
          "/api/admin/settings/ai-assistant",
        );

        // What was heard meanwhile is newer than this answer.
        if (isHere() && known === changes) receive(data.aiAssistantEnabled ?? true);
      } catch {
        // The last word holds.
      }
    },
  };
});

// The next restaurant on this device has its own word, and may not be able to say it yet.
onLogout(() => assistantSwitch.getState().receive(true));
