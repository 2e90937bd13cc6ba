import { reportError } from "@/core/errors/reportError";
import { notifStore } from "@/core/notify/notifStore";
import type { OrderItem } from "@/core/orders/order";
import { tr } from "@/i18n";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { ADDED_LINE_PREFIX, REMOVED_LINE_PREFIX } from "@/kitchen/tickets/ticketDiff";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { supportsDirectPrinting } from "@/printing/service/devicePrinters";
import { planKitchenTickets } from "@/kitchen/tickets/kitchenPlanner";
import { printOwnTicket } from "@/kitchen/queue/printTicket";
import { tableLabel } from "@/kitchen/tickets/tableLabel";
import { printErrorText } from "@/printing/service/printResult";

const warn = (message: string) => notifStore.getState().addNotif(message, "error");

/** Prints an order in the kitchen when this till does that by itself. Never fails: whoever is there is told. */
export async function autoPrintKitchenTicket(order: KitchenOrder, label: string): Promise<void> {
  if (!getPrinterSettings().autoPrintKitchen) return;
  if (!supportsDirectPrinting()) {
    warn(tr("Bon cuisine non imprimé : le navigateur ne peut pas imprimer en cuisine, utilise l'application caisse."));
    return;
  }
  try {
    if (planKitchenTickets(order).length === 0) {
      warn(tr("Bon cuisine non imprimé pour {{p0}} : aucun poste cuisine ne reçoit ces articles (Zones de préparation).", { p0: label }));
      return;
    }
    await printOwnTicket(order, order.kitchenTableName ? tableLabel(label) : label);
  } catch (error) {
    reportError("printer:tableKitchenTicket", error);
    warn(tr("Bon cuisine non imprime pour {{p0}} : {{p1}}", { p0: label, p1: printErrorText(error) }));
  }
}

/** Prints what a table ordered, under the table's name. */
export const printTableKitchenTicket = (order: KitchenOrder, tableName: string): Promise<void> =>
  autoPrintKitchenTicket({ ...order, kitchenTableName: tableName, ...(order.kitchenCancellation ? { displayOrderNumber: "" } : {}) }, tableName);

/** One change of a dish that the kitchen already knows: "AJOUT: " or "RETIRE: " before the name, or neither. */
export interface KitchenChangeLine {
  name: string;
  quantity: number;
  options?: ReadonlyArray<{ name: string; price: number; productId?: string | null }>;
}

const plainName = (name: string) => [ADDED_LINE_PREFIX, REMOVED_LINE_PREFIX].reduce((rest, prefix) => (rest.startsWith(prefix) ? rest.slice(prefix.length) : rest), name);

/** The change as an order line; product and category, which decide the printer, come from the dish it changes. */
function changedLine({ name, quantity, options = [] }: KitchenChangeLine, index: number, order: KitchenOrder): OrderItem {
  const dish = order.items.findLast((item) => item.name === plainName(name));
  return {
    id: `mod-${index}`,
    menuItemId: dish?.menuItemId ?? "",
    categoryId: dish?.categoryId ?? null,
    name,
    quantity,
    unitPrice: 0,
    totalPrice: 0,
    options: options.map((option) => ({
      ...option,
      groupName: null,
      productId: option.productId ?? dish?.options?.find((known) => known.name === option.name)?.productId ?? null,
    })),
    isHeld: false,
    firedAt: null,
    courseNumber: null,
  };
}

/** Tells the kitchen what has changed since the first ticket. The label is a table's name, or the order's. */
export async function printKitchenModification(order: KitchenOrder, lines: readonly KitchenChangeLine[], label: string, isTable = false): Promise<void> {
  if (lines.length === 0) return;
  const items = lines.map((line, index) => changedLine(line, index, order));
  const title = isTable ? { kitchenTableName: label, displayOrderNumber: "" } : { displayOrderNumber: label };
  await autoPrintKitchenTicket({ ...order, items, kitchenModification: true, ...title }, label);
}
