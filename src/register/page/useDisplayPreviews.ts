import { useCallback, useEffect } from "react";
import { sendDisplayPreview } from "@/core/display/displayTransport";
import type { Product } from "@/core/menu/menu";
import { buildComposePreview, buildInfoPreview } from "../display/displayPreview";
import type { OptionsSelectionReport } from "../options/OptionsModal";

/** Lets the customer watch: the product whose details are open, and the one whose options are being chosen. */
export function useDisplayPreviews(
  shownProduct: Product | null,
  pickedProduct: Product | undefined,
): (report?: OptionsSelectionReport) => void {
  useEffect(() => {
    if (!shownProduct) return undefined;
    sendDisplayPreview(buildInfoPreview(shownProduct));
    return () => sendDisplayPreview(null);
  }, [shownProduct]);

  return useCallback(
    (report) =>
      sendDisplayPreview(report && pickedProduct ? buildComposePreview({ item: pickedProduct, ...report }) : null),
    [pickedProduct],
  );
}
