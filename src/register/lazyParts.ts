import { lazyComponent } from "@/ui/page/lazyComponent";

/** The floor plan and the kitchen's tickets come with it: too much to wait for before the first sale. */
export const sendToTableDialog = lazyComponent(() => import("./table/SendToTableDialog").then((module) => module.SendToTableDialog));

export const loadPrintRun = () => import("./printing/printRun");

const FIRST_SALE_MS = 2500;

/** Fetches what a sale needs after its payment, so that nothing is missing when the network goes. */
export function prefetchLazyParts(): () => void {
  const timer = setTimeout(() => {
    void sendToTableDialog.load();
    // Asked for again by whoever needs it.
    loadPrintRun().catch(() => undefined);
  }, FIRST_SALE_MS);
  return () => clearTimeout(timer);
}
