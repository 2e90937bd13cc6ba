import { useStore } from "zustand";
import { reportError } from "@/core/errors/reportError";
import { isProductAvailable } from "@/core/menu/availability";
import type { Product } from "@/core/menu/menu";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { activeMenuCategories, onlySoldText } from "@/pricing/menuSelection";
import { lookupBarcodeProduct } from "../barcode/lookupBarcodeProduct";
import { useBarcodeScanner } from "../barcode/useBarcodeScanner";
import { findCatalogProduct } from "../catalog/catalogHelpers";
import { catalogStore } from "../catalog/catalogStore";
import { checkoutStore } from "../checkout/checkoutStore";

async function addScanned(code: string, add: (product: Product) => void) {
  const fail = (message: string) => notifStore.getState().addNotif(message, "error");

  try {
    // The menu on the device answers without the server. What was added since it was loaded only the server knows.
    const known = [...catalogStore.getState().menuItemById.values()].find(({ barcode }) => barcode === code);
    const id = known?.id ?? (await lookupBarcodeProduct(code));
    const { categories, activeMenus } = catalogStore.getState();
    const product = id === null ? undefined : findCatalogProduct(activeMenuCategories(categories, activeMenus), id);
    const leftOut = !product && known?.active ? onlySoldText(categories, activeMenus) : undefined;
    if (leftOut) fail(`${known?.name} — ${leftOut}`);
    else if (!product) fail(tr("Code-barres inconnu : {{p0}}", { p0: code }));
    else if (product.stock && !isProductAvailable(product)) fail(tr("{{p0}} est indisponible", { p0: product.name }));
    else add(product);
  } catch (error) {
    reportError("ManualOrderPage:barcode", error);
    fail(tr("Lecture du code-barres impossible"));
  }
}

/** A finger on a tile takes the cursor out of the search, and so does a scan: in there, F12 would open no payment. */
function leaveSearch(): void {
  const field = document.activeElement;
  if (field instanceof HTMLInputElement && field.enterKeyHint === "search") field.blur();
}

/** Sells what the scanner reads, as if its tile had been tapped. */
export function useScannedProducts(add: (product: Product) => void, isPicking: boolean): void {
  const isPaying = useStore(checkoutStore, (state) => state.dialog !== null);

  const sell = (code: string) => {
    leaveSearch();
    void addScanned(code, add);
  };

  useBarcodeScanner(sell, !isPaying && !isPicking);
}
