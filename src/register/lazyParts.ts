import { type ComponentType, createElement } from "react";
import { wait } from "@/core/lib/wait";
import { customerCreation } from "@/customers/picker/CustomerSelect";
import { getKitchenPrinter } from "@/kitchen/queue/kitchenPrinter";
import { type LazyComponent, lazyComponent } from "@/ui/page/lazyComponent";
import { catalogStore } from "./catalog/catalogStore";

/** The floor plan and the kitchen's tickets come with it: too much to wait for before the first sale. */
export const sendToTableDialog = lazyComponent(() =>
  import("./table/SendToTableDialog").then((module) => module.SendToTableDialog),
);

/** The cart has it for a known customer only. */
export const loyaltyPanel = lazyComponent(() => import("./loyalty/LoyaltyPanel").then((module) => module.LoyaltyPanel));

/** What a tap opens above the register, and only now and then. */
export const orderDiscountDialog = lazyComponent(() =>
  import("@/payments/discounts/OrderDiscountModal").then((module) => module.OrderDiscountModal),
);
export const lineDiscountDialog = lazyComponent(() =>
  import("@/payments/discounts/LineDiscountModal").then((module) => module.LineDiscountModal),
);
export const creditNoteDialog = lazyComponent(() =>
  import("@/payments/customer/CreditNoteModal").then((module) => module.CreditNoteModal),
);
export const comboComposer = lazyComponent(() =>
  import("./combos/ComboComposer").then((module) => module.ComboComposer),
);
export const formulaComposer = lazyComponent(() =>
  import("./formulas/FormulaComposer").then((module) => module.FormulaComposer),
);

/** These are left without a choice, and call that "cancel". */
const closable = <Props extends { onCancel: () => void }>(Dialog: ComponentType<Props>) =>
  function Closable({ onClose, ...props }: Omit<Props, "onCancel"> & { onClose: () => void }) {
    return createElement(Dialog, { ...props, onCancel: onClose } as unknown as Props);
  };

export const splitPaymentDialog = lazyComponent(() =>
  import("@/payments/split/SplitPaymentModal").then((module) => closable(module.SplitPaymentModal)),
);
export const deliveryAddressDialog = lazyComponent(() =>
  import("./delivery/DeliveryAddressDialog").then((module) => closable(module.DeliveryAddressDialog)),
);
export const mealVoucherDialog = lazyComponent(() =>
  import("@/payments/collect/MealVoucherModal").then((module) => closable(module.MealVoucherModal)),
);

const PARTS: ReadonlyArray<Pick<LazyComponent, "load">> = [
  loyaltyPanel,
  splitPaymentDialog,
  mealVoucherDialog,
  deliveryAddressDialog,
  comboComposer,
  formulaComposer,
  orderDiscountDialog,
  lineDiscountDialog,
  creditNoteDialog,
  sendToTableDialog,
  customerCreation,
];

type PrintRun = typeof import("./printing/printRun");

let printRun: PrintRun | undefined;

export const loadPrintRun = async (): Promise<PrintRun> => (printRun ??= await import("./printing/printRun"));

/** What prints, once it has been fetched. */
export const loadedPrintRun = (): PrintRun | undefined => printRun;

const PRINT_RUN_MS = 2000;

/**
 * Before a sale begins: a page reloaded between its end and the arrival of this code would print nothing of what
 * has left the cart. A till that cannot fetch it sells all the same.
 */
export const awaitPrintRun = (): Promise<unknown> =>
  Promise.race([loadPrintRun().catch(() => undefined), wait(PRINT_RUN_MS)]);

/** Tells the cooks what becomes of an order that they may have. A new sale has none, and the server must answer. */
export const loadKitchenChanges = () => import("@/kitchen/changes/kitchenChanges");

const FIRST_SALE_MS = 2500;

/**
 * Fetches what a sale needs, whatever page is open: nothing is then missing when the network goes, or when an update of
 * the program takes the files of this page away.
 */
export function prefetchLazyParts(): () => void {
  const timer = setTimeout(() => {
    for (const part of PARTS) void part.load();
    // Asked for again by whoever needs it.
    loadPrintRun().catch(() => undefined);
    loadKitchenChanges()
      .then(({ loadChangePrints }) => loadChangePrints())
      .catch(() => undefined);
    getKitchenPrinter().catch(() => undefined);
    // Whoever signs in at home, and opens the register where there is no network, would have nothing to sell.
    const { categories, loadMenu } = catalogStore.getState();
    if (categories.length === 0) void loadMenu({ silent: true });
  }, FIRST_SALE_MS);

  return () => clearTimeout(timer);
}
