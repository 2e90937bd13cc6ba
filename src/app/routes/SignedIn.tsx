import { useEffect } from "react";
import { useStore } from "zustand";
import { onLockElsewhere, staffLockStore } from "@/core/staff/staffLockStore";
import { afterPayment } from "@/payments/collect/taking";
import { LazyPage } from "@/ui/page/LazyPage";
import { LoadingScreen } from "@/ui/page/LoadingScreen";
import { guardedNavigate } from "@/ui/unsaved";
import { FRAME_PARTS, prefetchPages } from "../layout/pages";
import { useSocket } from "../realtime/useSocket";
import { RestaurantConfigGate } from "./RestaurantConfigGate";
import { dashboard } from "./screens";
import { useSessionTasks } from "./useSessionTasks";

// Whoever hands the till over leaves no window open behind them. What is typed here is asked about, as it is there.
onLockElsewhere(() => afterPayment(() => guardedNavigate(() => staffLockStore.setState({ locked: true }))));

function LockedTill() {
  useSocket({ isLocked: true });
  return <LazyPage component={FRAME_PARTS.staffLock} fallback={<LoadingScreen fullScreen />} />;
}

/** The till with a session: who is there, what the restaurant is, then the screens. */
export function SignedIn({ checksUser }: { checksUser: boolean }) {
  useSessionTasks(checksUser);
  // While it is locked too: whoever comes next may find no network.
  useEffect(() => prefetchPages(), []);
  const isLocked = useStore(staffLockStore, (state) => state.locked);
  if (isLocked) return <LockedTill />;

  return (
    <RestaurantConfigGate>
      <LazyPage component={dashboard} fallback={<LoadingScreen fullScreen />} />
    </RestaurantConfigGate>
  );
}
