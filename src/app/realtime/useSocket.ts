import { useEffect } from "react";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { openRealtimeChannel } from "./channel";

/** Keeps the till up to date while somebody is signed in. The signed-in layout runs it once. */
export function useSocket(): void {
  const token = useStore(authStore, (state) => state.token);
  const apiUrl = useStore(authStore, (state) => state.apiUrl);
  useEffect(() => {
    if (!token) return;
    const channel = openRealtimeChannel(token, apiUrl);
    return () => channel.close();
  }, [token, apiUrl]);
}
