import { Printer } from "lucide-react";
import { useEffect, useState } from "react";
import { useStore } from "zustand";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { isPaid } from "@/core/orders/orderActs";
import { printerErrorMessage } from "@/core/payments/paymentRules";
import { usePermissions } from "@/core/permissions/usePermissions";
import { isNativeShell, supportsDirectPrinting } from "@/core/platform/platform";
import { tr } from "@/i18n";
import { readWaiterBillOf, ticketToReprint } from "@/kitchen/outside/outsideOrders";
import { kitchenBacklogStore, reprintKitchenTicket } from "@/kitchen/queue/kitchenBacklog";
import { hasMissingPaper } from "@/kitchen/queue/missingPapers";
import { withoutTakenBack } from "@/kitchen/tickets/cooksOfOrder";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { getPrinterSettings } from "@/settings/printers/printerRoles";
import { POSButton } from "@/ui/kit";
import { withKnownWay } from "../money/paidWays";
import { ReceiptEmail } from "./ReceiptEmail";

/** The kitchen has these, or should have. */
const IN_KITCHEN: readonly string[] = ["PAID", "PREPARING", "READY"];

const kitchenTicketOf = (order: Order) => ticketToReprint(withoutTakenBack(order));

/** A paper can be missing that cancels the order, or of one that was served meanwhile. */
function useMissingPaper(order: Order): boolean {
  const [, setBillRead] = useState<unknown>();
  const billId = order.externalTableBillId;

  // Only its bill says at which table a waiter's order is, and the paper names the table.
  useEffect(() => {
    if (billId) void readWaiterBillOf({ externalTableBillId: billId }).then(setBillRead);
  }, [billId]);

  return useStore(kitchenBacklogStore, () => hasMissingPaper(kitchenTicketOf(order)));
}

function printsOf(order: Order, isPaperMissing: boolean) {
  const receipts = () => import("@/printing/service/receipts");
  // Its table is read, and a dish may be given back, while the panel is open.
  const ticket = () => kitchenTicketOf(order);
  const ofCustomer = [
    {
      label: tr("Ticket detail"),
      done: tr("Duplicata imprime"),
      print: async () => (await receipts()).printReceipt(withKnownWay(order), undefined, true),
    },
    {
      label: tr("Ticket simplifie"),
      done: tr("Ticket simplifie imprime"),
      print: async () => (await receipts()).printSimplifiedReceipt(withKnownWay(order)),
    },
  ];
  const ofKitchen = {
    label: tr("Bon cuisine"),
    done: isPaperMissing ? tr("Bon manquant réimprimé") : tr("Envoyé en cuisine"),
    print: async () => {
      await readWaiterBillOf(order);
      await reprintKitchenTicket(ticket());
    },
  };

  return {
    ofCustomer: isPaid(order) ? ofCustomer : [],
    ofKitchen: isPaperMissing || (IN_KITCHEN.includes(order.status) && ticket().items.length > 0) ? [ofKitchen] : [],
  };
}

/** Prints again what an order has on paper: for the customer who asks, and for the ticket that never came out. */
export function Reprints({ order }: { order: Order }) {
  const { can } = usePermissions();
  const hasReceiptPrinter = useStore(deviceSettingsStore, () => Boolean(getPrinterSettings().printerCaisse));
  const [isPrinting, setPrinting] = useState(false);
  const { ofCustomer, ofKitchen } = printsOf(order, useMissingPaper(order));
  const isDirect = supportsDirectPrinting();
  if (!can("reprint_receipt") || ofCustomer.length + ofKitchen.length === 0) return null;

  const run = async (print: () => Promise<void>, done: string) => {
    setPrinting(true);

    try {
      await print();
      // Its own window says what a browser prints.
      if (isDirect) toast(done, "success");
    } catch (error) {
      reportError("OrderDetailModal:reprint", error);
      toast(`${tr("Erreur impression")} — ${printerErrorMessage(error)}`, "error");
    } finally {
      setPrinting(false);
    }
  };

  const button = ({ label, done, print }: (typeof ofCustomer)[number], isReady: boolean) => (
    <POSButton
      key={label}
      variant="secondary"
      disabled={isPrinting || !isReady}
      onClick={() => void run(print, done)}
      className="px-2 last:odd:col-span-2"
    >
      <Printer aria-hidden size={18} />
      {label}
    </POSButton>
  );

  if (!isDirect) {
    // A browser has paper for the customer alone.
    return isNativeShell() || ofCustomer.length === 0 ? null : (
      <div className="grid grid-cols-2 gap-2">{ofCustomer.map((receipt) => button(receipt, true))}</div>
    );
  }

  return (
    <div className="flex flex-col gap-2">
      <div className="grid grid-cols-2 gap-2">
        {ofCustomer.map((receipt) => button(receipt, hasReceiptPrinter))}
        {ofKitchen.map((ticket) => button(ticket, true))}
      </div>
      {ofCustomer.length > 0 && !hasReceiptPrinter && (
        <p className="text-sm text-warning">
          {tr(
            "Aucune imprimante ticket configuree. Utilisez le bouton Pret dans la colonne En preparation pour avancer la commande sans impression.",
          )}
        </p>
      )}
      {isPaid(order) && <ReceiptEmail orderId={order.id} />}
    </div>
  );
}
