import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { getClient } from "@/core/http/client";
import { authStore } from "@/core/session/authStore";

/** Whether the restaurant has its assistant switched on; a server that does not say has it on. */
export function useAssistantEnabled(): boolean {
  const token = useStore(authStore, (state) => state.token);
  const [isEnabled, setEnabled] = useState(true);
  useEffect(() => {
    if (!token) return;
    let isCurrent = true;
    getClient()
      .get<{ aiAssistantEnabled?: boolean | null }>("/api/admin/settings/ai-assistant")
      .then(
        ({ data }) => isCurrent && setEnabled(data.aiAssistantEnabled ?? true),
        () => undefined,
      );
    return () => {
      isCurrent = false;
    };
  }, [token]);
  return isEnabled;
}
