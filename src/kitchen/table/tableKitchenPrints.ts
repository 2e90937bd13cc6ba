import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { tr } from "@/i18n";
import { doubtedTicket, printOwnTicket } from "@/kitchen/queue/printTicket";
import { giveUpTicket } from "@/kitchen/queue/ticketsToCheck";
import { planKitchenTickets } from "@/kitchen/tickets/kitchenPlanner";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { printErrorText } from "@/printing/service/printResult";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { tableLabel } from "@/tables/tableName";

/**
 * Prints an order in the kitchen when this till does that by itself. Never fails: whoever is there is told. A ticket
 * that may be out already is only asked about.
 */
export async function autoPrintKitchenTicket(order: KitchenOrder, label: string, isDoubted = false): Promise<void> {
  if (!getPrinterSettings().autoPrintKitchen) return;
  const shownLabel = order.kitchenTableName ? tableLabel(label) : label;

  if (!supportsDirectPrinting()) {
    toast(
      tr("Bon cuisine non imprimé : le navigateur ne peut pas imprimer en cuisine, utilise l'application caisse."),
      "error",
    );
    return;
  }

  try {
    if (planKitchenTickets(order).length === 0) {
      toast(
        tr("Bon cuisine non imprimé pour {{p0}} : aucun poste cuisine ne reçoit ces articles (Zones de préparation).", {
          p0: shownLabel,
        }),
        "error",
      );
      return;
    }

    if (isDoubted) giveUpTicket(doubtedTicket(order, shownLabel));
    else await printOwnTicket(order, shownLabel);
  } catch (error) {
    reportError("printer:tableKitchenTicket", error);
    toast(tr("Bon cuisine non imprime pour {{p0}} : {{p1}}", { p0: shownLabel, p1: printErrorText(error) }), "error");
  }
}

/** Prints what a table ordered, under the table's name. */
export const printTableKitchenTicket = (order: KitchenOrder, tableName: string, isDoubted?: boolean): Promise<void> =>
  autoPrintKitchenTicket({ ...order, kitchenTableName: tableName }, tableName, isDoubted);
