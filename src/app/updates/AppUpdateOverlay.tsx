/*
 * Runs the update check and mounts both views, which read its result from the store.
 */
import { MandatoryUpdateDialog } from "./MandatoryUpdateDialog";
import { UpdateBanner } from "./UpdateBanner";
import { useAppUpdateCheck } from "./useAppUpdateCheck";

export function AppUpdateOverlay() {
  useAppUpdateCheck();

  return (
    <>
      <UpdateBanner />
      <MandatoryUpdateDialog />
    </>
  );
}
