import { useStore } from "zustand";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { LazyPage } from "@/ui/page/LazyPage";
import { LoadingScreen } from "@/ui/page/LoadingScreen";
import { useSocket } from "../realtime/useSocket";
import { StaffLockScreen } from "../staff/StaffLockScreen";
import { RestaurantConfigGate } from "./RestaurantConfigGate";
import { dashboard } from "./screens";
import { useSessionTasks } from "./useSessionTasks";

function LockedTill() {
  useSocket({ isLocked: true });
  return <StaffLockScreen />;
}

/** The till with a session: who is there, what the restaurant is, then the screens. */
export function SignedIn({ checksUser }: { checksUser: boolean }) {
  useSessionTasks(checksUser);
  const isLocked = useStore(staffLockStore, (state) => state.locked);
  if (isLocked) return <LockedTill />;

  return (
    <RestaurantConfigGate>
      <LazyPage component={dashboard} fallback={<LoadingScreen fullScreen />} />
    </RestaurantConfigGate>
  );
}
