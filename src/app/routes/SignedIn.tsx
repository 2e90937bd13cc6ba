import { Activity, useEffect } from "react";
import { useStore } from "zustand";
import { authStore } from "@/core/session/authStore";
import { onLockElsewhere, staffLockStore } from "@/core/staff/staffLockStore";
import { LazyPage } from "@/ui/page/LazyPage";
import { LoadingScreen } from "@/ui/page/LoadingScreen";
import { unsavedChangesStore } from "@/ui/unsaved";
import { FRAME_PARTS, prefetchPages } from "../layout/pages";
import { useSocket } from "../realtime/useSocket";
import { RestaurantConfigGate } from "./RestaurantConfigGate";
import { dashboard } from "./screens";
import { useSessionTasks } from "./useSessionTasks";

onLockElsewhere(() => {
  const { guard, resolvePendingConfirmation } = unsavedChangesStore.getState();
  staffLockStore.setState({ locked: true, hasEdits: guard !== null });
  // A question about them is for whoever typed them too.
  resolvePendingConfirmation(null);
});

function LockedTill() {
  useSocket({ isLocked: true });
  return <LazyPage component={FRAME_PARTS.staffLock} fallback={<LoadingScreen fullScreen />} />;
}

/** The till with a session: who is there, what the restaurant is, then the screens. */
export function SignedIn({ checksUser }: { checksUser: boolean }) {
  useSessionTasks(checksUser);
  // While it is locked too: whoever comes next may find no network.
  useEffect(() => prefetchPages(), []);
  const { locked, hasEdits } = useStore(staffLockStore);
  const userId = useStore(authStore, ({ user }) => user?.id);

  return (
    <>
      {locked && <LockedTill />}
      {(!locked || hasEdits) && (
        // What one person has typed is gone when another one comes in.
        <Activity key={userId} mode={locked ? "hidden" : "visible"}>
          <RestaurantConfigGate>
            <LazyPage component={dashboard} fallback={<LoadingScreen fullScreen />} />
          </RestaurantConfigGate>
        </Activity>
      )}
    </>
  );
}
