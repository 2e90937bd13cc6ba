import { lazyComponent } from "@/ui/page/lazyComponent";

/** What the sign-in screen can do without. */
export const signedIn = lazyComponent<{ checksUser: boolean }>(async () => {
  const module = await import("./SignedIn");
  // The till itself is on its way while the person types their code.
  void module.dashboard.load();
  return module.SignedIn;
});
