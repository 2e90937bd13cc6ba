import { useNavigate } from "react-router";
import { authStore } from "@/core/session/authStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { guardedNavigate } from "@/ui/unsaved";

/** Signs the till out, once somebody has seen to what is not saved. */
export function useSignOut(): () => void {
  const navigate = useNavigate();

  return () =>
    guardedNavigate(() => {
      // For the other windows too.
      staffLockStore.getState().lock();
      authStore.getState().logout();
      void navigate("/login");
    });
}
