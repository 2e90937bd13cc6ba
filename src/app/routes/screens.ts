import { matchPath } from "react-router";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { lazyComponent } from "@/ui/page/lazyComponent";
import { FRAME_PARTS, PAGES } from "../layout/pages";

export const dashboard = lazyComponent(() => import("./till").then((module) => module.DashboardPage));

/** Only a signed-in till asks for updates. */
export const appUpdates = lazyComponent(() =>
  import("../updates/AppUpdateOverlay").then((module) => module.AppUpdateOverlay),
);

/** What the sign-in screen can do without. */
export const signedIn = lazyComponent<{ checksUser: boolean }>(async () => {
  const module = await import("./till");
  // The till itself is on its way while the person types their code.
  void dashboard.load();
  return module.SignedIn;
});

/** Nobody edits anything before the sign-in. */
export const unsavedQuestion = lazyComponent(() => import("./till").then((module) => module.UnsavedChangesDialog));

/** For a start with a session: all that stands between here and the screen of the address is fetched side by side. */
export async function fetchScreenOf(hash: string): Promise<void> {
  const frame = [signedIn.load(), dashboard.load(), staffLockStore.getState().locked && FRAME_PARTS.staffLock.load()];
  const path = hash.replace(/^#/, "").split("?")[0] || "/";
  const page =
    path === "/"
      ? FRAME_PARTS.orderBoard
      : PAGES.find((route) => !route.isGuarded && matchPath(route.path, path))?.page;

  await Promise.all([...frame, page?.load()]);
}
