import { useEffect } from "react";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { startNetworkRecovery } from "./networkRecovery";

/** Keeps an eye on the server while somebody is signed in. */
export function useNetworkRecovery(): void {
  const token = useStore(authStore, (state) => state.token);
  const apiUrl = useStore(authStore, (state) => state.apiUrl);
  useEffect(() => (token ? startNetworkRecovery() : undefined), [token, apiUrl]);
}
